import { AppImage } from '@/ui_kit/images/AppImage';
import { preloadPictures } from '@/ui_kit/images/assets';
import styles from './Cover.module.css';

const DEFAULT = 'assets/source/user_bg_default.webp';
preloadPictures(DEFAULT);

/** The cover picture of a user's page, or the default one. */
export const Cover = ({ picture }: { picture: string }) => (
  <AppImage
    className={styles.cover}
    source={picture ? 'network' : 'asset'}
    path={picture || DEFAULT}
    placeholder={DEFAULT}
    fallback={DEFAULT}
    fit="cover"
  />
);
