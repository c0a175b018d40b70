import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import { prefetchIcons, prefetchPictures } from '../images/assets';
import { Icon } from '../images/Icon';
import styles from './CoverBarButton.module.css';

export interface BarAction {
  label: string;
  /** Its picture on a disc over the cover, and the one in the page's own colours. */
  clear: string;
  solid: string;
  onClick: () => void;
}

export const back = {
  clear: 'assets/images/button_back_bg_44.svg',
  solid: 'assets/images/button_white_back_44.svg',
};
export const more = {
  clear: 'assets/images/button_more_bg_44.svg',
  solid: 'assets/images/button_more_horizontal_44.svg',
};
// The way back must be seen also when the network went.
prefetchPictures(back.clear, more.clear);
prefetchIcons(back.solid, more.solid);

interface CoverBarButtonProps extends BarAction {
  /** The page has scrolled: the bar has the page's colours. */
  isSolid: boolean;
}

/** A button of a bar that lies over a cover picture. */
export const CoverBarButton = ({ label, clear, solid, isSolid, onClick }: CoverBarButtonProps) => (
  <Pressable className={styles.button} label={label} onClick={onClick}>
    {isSolid ? (
      <Icon name={solid} width={44} color="var(--text)" />
    ) : (
      <AppImage source="asset" path={clear} width={44} />
    )}
  </Pressable>
);
