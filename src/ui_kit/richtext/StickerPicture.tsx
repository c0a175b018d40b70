import { assetUrl } from '../images/assets';
import { w } from '../layout/units';
import styles from './StickerPicture.module.css';
import type { Sticker } from './stickers';

/** A sticker among the words of a text. */
export function StickerPicture({ sticker, size }: { sticker: Sticker; size: number }) {
  return (
    <img
      className={styles.sticker}
      src={assetUrl(sticker.picture)}
      alt={`[${sticker.name}]`}
      draggable={false}
      style={{ width: w(size), height: w(size) }}
    />
  );
}
