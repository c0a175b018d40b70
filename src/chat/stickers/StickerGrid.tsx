/*
 * Draws a group of stickers as buttons with pictures and hands the tapped sticker to `onTap`, so
 * the caller decides whether a tap types or sends.
 */
import { observer } from 'mobx-react-lite';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { assetUrl } from '@/ui_kit/images/assets';
import { type Sticker, type StickerGroup, stickerLabel } from '@/ui_kit/richtext/stickers';
import styles from './StickerGrid.module.css';

interface StickerGridProps {
  /**
   * Selects the CSS class of the grid as well. With 'sticker', the label is also visible as text;
   * otherwise it only names the button.
   */
  kind: StickerGroup['kind'];
  stickers: readonly Sticker[];
  onTap: (sticker: Sticker) => void;
}

/** One group of emoji or stickers. */
export const StickerGrid = observer(({ kind, stickers, onTap }: StickerGridProps) => (
  <div className={`${styles.grid} ${styles[kind]}`}>
    {stickers.map((sticker) => (
      <Pressable
        key={sticker.id}
        label={stickerLabel(sticker)}
        className={styles.item}
        onClick={() => onTap(sticker)}
      >
        <img src={assetUrl(sticker.picture)} alt="" loading="lazy" draggable={false} />
        {kind === 'sticker' && stickerLabel(sticker)}
      </Pressable>
    ))}
  </div>
));
