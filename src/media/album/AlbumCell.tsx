/*
 * Draws one gallery entry as a thumbnail, with the duration on top if it is a video. What a tap on
 * the picture does depends on the album: with a single choice it chooses the entry and confirms,
 * otherwise it opens the preview and selecting is left to the mark.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import type { GalleryEntry } from '@/device/gallery';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './AlbumCell.module.css';
import type { AlbumController } from './AlbumController';
import { formatVideoDuration } from './formatVideoDuration';
import { SelectionMark } from './SelectionMark';

interface AlbumCellProps {
  album: AlbumController;
  entry: GalleryEntry;
}

export const AlbumCell = observer(function AlbumCell({ album, entry }: AlbumCellProps) {
  const { isSingleChoice } = album;
  // A blocked entry is only flagged through `data-blocked`. It stays tappable, so that `choose`
  // can show a toast with the reason.
  return (
    <div className={styles.cell} data-blocked={album.isBlocked(entry)}>
      <Pressable
        className={styles.picture}
        press="none"
        label={t(entry.kind === 'video' ? 'video' : 'image')}
        onClick={() => (isSingleChoice ? album.choose(entry) : album.preview(entry))}
      >
        <AppImage source="file" path={entry.thumbnail} className={styles.picture} />
        {entry.kind === 'video' && (
          <span className={styles.duration}>{formatVideoDuration(entry.duration)}</span>
        )}
      </Pressable>
      {!isSingleChoice && <SelectionMark album={album} entry={entry} className={styles.mark} />}
    </div>
  );
});
