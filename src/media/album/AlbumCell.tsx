import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import type { GalleryEntry } from '@/device/gallery';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import type { AlbumController } from './AlbumController';
import styles from './AlbumPage.module.css';
import { formatVideoDuration } from './formatVideoDuration';

interface AlbumCellProps {
  album: AlbumController;
  entry: GalleryEntry;
}

export const AlbumCell = observer(function AlbumCell({ album, entry }: AlbumCellProps) {
  const place = album.selection.findIndex(({ path }) => path === entry.path);
  return (
    <Pressable
      className={styles.cell}
      press="none"
      label={t(entry.kind === 'video' ? 'text00256' : 'text00255')}
      aria-pressed={place >= 0}
      data-blocked={album.isBlocked(entry)}
      onClick={() => album.choose(entry)}
    >
      <AppImage source="file" path={entry.thumbnail} className={styles.picture} />
      {!album.picksOne && (
        <span className={styles.mark} data-chosen={place >= 0}>
          {place >= 0 && place + 1}
        </span>
      )}
      {entry.kind === 'video' && (
        <span className={styles.duration}>{formatVideoDuration(entry.duration)}</span>
      )}
    </Pressable>
  );
});
