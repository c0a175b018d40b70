/*
 * Draws one sticker as a square, undraggable image whose alternative text is its label in square
 * brackets.
 */
import { observer } from 'mobx-react-lite';
import { assetUrl } from '../images/assets';
import { w } from '../layout/units';
import styles from './StickerPicture.module.css';
import { type Sticker, stickerLabel } from './stickers';

interface StickerPictureProps {
  sticker: Sticker;
  /**
   * Width and height alike, converted by `w`; `RichText` passes 20 or 45.
   */
  size: number;
}

/**
 * As an observer, it renders again when observable state read during rendering changes.
 */
export const StickerPicture = observer(function StickerPicture({ sticker, size }: StickerPictureProps) {
  return (
    <img
      className={styles.sticker}
      src={assetUrl(sticker.picture)}
      alt={`[${stickerLabel(sticker)}]`}
      draggable={false}
      style={{ width: w(size), height: w(size) }}
    />
  );
});
