/*
 * Shows the cover picture from the profile editor's draft, with buttons to replace or remove it.
 * Both actions only call `editor.change`, so the page keeps no state of its own and rerenders as
 * an observer when the draft changes.
 */
import { observer } from 'mobx-react-lite';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { RoundBackButton } from '@/ui_kit/buttons/RoundBackButton';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { Page } from '@/ui_kit/layout/Page';
import { PanelButton } from '../home/BackgroundPanel';
import { Cover } from '../home/Cover';
import { pickBackground } from '../home/ownBackground';
import styles from './BackgroundEditPage.module.css';
import type { ProfileEditController } from './ProfileEditController';

/**
 * Changes the cover picture of the user's page. The change is saved together with the rest of the profile.
 */
export default observer(function BackgroundEditPage(props: { options: { editor: ProfileEditController } }) {
  const { editor } = props.options;
  const close = useClose();
  const services = useServices();
  // Open this page only once the editor has a profile, because destructuring undefined would
  // throw.
  const { backgroundImage } = editor.profile!;
  const change = async () => {
    const picture = await pickBackground(services);
    // If the user picks nothing, the current cover stays. A local file is also remembered by
    // `change`, which lets the editor delete it on closing.
    if (picture) editor.change({ backgroundImage: picture.path });
  };
  const remove = async () => {
    if (await showConfirmDialog({ title: t('removeBackgroundQuestion') }))
      editor.change({ backgroundImage: '' });
  };
  // The cancel button only closes this page. A picture that was already passed to the editor stays
  // in its draft.
  return (
    <Page isTransparent start={<RoundBackButton />} scrolls={false} statusBar="light" testId="background">
      <div className={styles.cover}>
        <Cover picture={backgroundImage} />
      </div>
      <div className={styles.buttons}>
        {backgroundImage && <PanelButton onClick={remove}>{t('deleteIt')}</PanelButton>}
        <PanelButton isForMembers onClick={change}>
          {t('changeBackground')}
        </PanelButton>
        <PanelButton onClick={() => close()}>{t('cancel')}</PanelButton>
      </div>
    </Page>
  );
});
