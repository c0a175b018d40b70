/*
 * Draws the checkbox that adds an entry to the selection or removes it, in the grid and in the
 * preview.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import type { GalleryEntry } from '@/device/gallery';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import type { AlbumController } from './AlbumController';
import styles from './SelectionMark.module.css';

interface SelectionMarkProps {
  album: AlbumController;
  entry: GalleryEntry;
  className?: string;
}

/** A round checkbox. A selected entry shows its position in the selection. */
export const SelectionMark = observer(function SelectionMark(props: SelectionMarkProps) {
  const { album, entry, className = '' } = props;
  // `findIndex` returns -1 for an entry that isn't selected, which becomes 0 and leaves the ring
  // empty. The entry chosen second shows 2. Paths are compared because a reload of the album may
  // bring new objects.
  const position = album.selection.findIndex(({ path }) => path === entry.path) + 1;
  return (
    <Pressable
      className={`${styles.mark} ${className}`}
      press="none"
      role="checkbox"
      aria-checked={position > 0}
      label={t('confirm')}
      onClick={() => album.choose(entry)}
    >
      <span className={styles.ring}>{position > 0 && position}</span>
    </Pressable>
  );
});
