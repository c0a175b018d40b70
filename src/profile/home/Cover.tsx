import { AppImage } from '@/ui_kit/images/AppImage';
import { prefetchPictures } from '@/ui_kit/images/assets';
import styles from './Cover.module.css';

const DEFAULT = 'assets/source/user_bg_default.webp';
prefetchPictures(DEFAULT);

/** Somebody's own picture at the top of his page, or the app's. */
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
