/*
 * Turns clicks into calls to the functions of ownBackground or to onClose, and keeps no state
 * itself. The caller decides whether the page is the user's own, while the signed-in user's entry
 * in People decides whether there is a picture to delete or save.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './BackgroundPanel.module.css';
import { changeBackground, downloadBackground, removeBackground } from './ownBackground';

interface BackgroundPanelProps {
  isOwn: boolean;
  onClose: () => void;
}

/**
 * The buttons below the cover picture while it is shown in full size. Only the owner can save, change or
 * delete the picture.
 */
export const BackgroundPanel = observer(function BackgroundPanel({ isOwn, onClose }: BackgroundPanelProps) {
  const services = useServices();
  // This is the signed-in user's picture, whoever's page is open. It is read only behind isOwn,
  // where the two users are the same. With isOwn false, cancel is the only button left.
  const { backgroundImage } = usePeople().get(services.currentUser.userId);
  return (
    <>
      {isOwn && backgroundImage && (
        <>
          <PanelButton onClick={() => removeBackground(services)}>{t('deleteIt')}</PanelButton>
          <PanelButton onClick={() => downloadBackground(services, backgroundImage)}>
            {t('saveImage')}
          </PanelButton>
        </>
      )}
      {isOwn && (
        <PanelButton isForMembers onClick={() => changeBackground(services)}>
          {t('changeBackground')}
        </PanelButton>
      )}
      <PanelButton onClick={onClose}>{t('cancel')}</PanelButton>
    </>
  );
});

interface PanelButtonProps {
  onClick: () => void;
  /**
   * Only adds the icon after the label. The click handler runs in the same way with or without it.
   */
  isForMembers?: boolean;
  children: string;
}

export const PanelButton = ({ onClick, isForMembers, children }: PanelButtonProps) => (
  <AppButton
    width={295}
    height={36}
    radius={21}
    labelSize={13}
    background="var(--fill)"
    labelColor="var(--text)"
    onClick={onClick}
  >
    <span className={styles.label}>
      {children}
      {isForMembers && <AppImage source="asset" path="assets/images/vip_icon.svg" width={22} height={14} />}
    </span>
  </AppButton>
);
