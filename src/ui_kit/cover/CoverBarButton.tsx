import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import { preloadIcons, preloadPictures } from '../images/assets';
import { Icon } from '../images/Icon';
import styles from './CoverBarButton.module.css';

export interface BarAction {
  label: string;
  /**
   * The asset to show while the bar is transparent. The icon has a dark background, so that it is visible on
   * any cover.
   */
  iconOnCover: string;
  /** The asset to show while the bar is opaque. */
  icon: string;
  onClick: () => void;
}

const backIcons = {
  iconOnCover: 'assets/images/button_back_bg_44.svg',
  icon: 'assets/images/button_white_back_44.svg',
};
const moreIcons = {
  iconOnCover: 'assets/images/button_more_bg_44.svg',
  icon: 'assets/images/button_more_horizontal_44.svg',
};
// Preload the icons, so that the user can see the back button even if the phone has gone offline.
preloadPictures(backIcons.iconOnCover, moreIcons.iconOnCover);
preloadIcons(backIcons.icon, moreIcons.icon);

export const backAction = (): BarAction => ({
  label: t('back'),
  ...backIcons,
  onClick: () => navigator.back(),
});

export const moreAction = (onClick: () => void): BarAction => ({ label: t('more'), ...moreIcons, onClick });

interface CoverBarButtonProps extends BarAction {
  /** Whether the user has scrolled so far that the bar is opaque. */
  isSolid: boolean;
}

/** A button in a top bar that lies over a cover picture. */
export const CoverBarButton = ({ label, iconOnCover, icon, isSolid, onClick }: CoverBarButtonProps) => (
  <Pressable className={styles.button} label={label} onClick={onClick}>
    {isSolid ? (
      <Icon name={icon} width={44} color="var(--text)" />
    ) : (
      <AppImage source="asset" path={iconOnCover} width={44} />
    )}
  </Pressable>
);
