/*
 * Shows a camera button followed by one checkbox cell for each album entry. All state is in
 * `MediaPicker`, which tells the strip whether it is open, what it contains, and which cells are
 * chosen or disabled. Clicks go back to it through `capture` and `toggleAlbumAsset`, and the
 * observers then redraw.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import type { GalleryEntry } from '@/device/gallery';
import { formatVideoDuration } from '@/media/album/formatVideoDuration';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './AlbumStrip.module.css';
import type { MediaPicker } from './MediaPicker';

/** The newest photos and videos on the phone. The strip opens automatically while the post is empty. */
export const AlbumStrip = observer(function AlbumStrip({ media }: { media: MediaPicker }) {
  // `capture` is separated from `media` here, so it must not depend on being called as a method.
  // The strip stays in the DOM when closed, and `inert` then keeps its buttons from being clicked
  // or focused.
  const { isAlbumStripOpen, albumStripEntries, capture } = media;
  return (
    <div
      className={styles.strip}
      data-open={isAlbumStripOpen}
      inert={!isAlbumStripOpen}
      data-testid="album_strip"
    >
      <div className={styles.grid}>
        <Pressable press="none" label={t('takePhoto')} onClick={capture}>
          <AppImage source="asset" path="assets/images/post_album_first.svg" className={styles.picture} />
        </Pressable>
        {albumStripEntries.map((entry) => (
          <Cell key={entry.path} media={media} entry={entry} />
        ))}
      </div>
    </div>
  );
});

const Cell = observer(function Cell({ media, entry }: { media: MediaPicker; entry: GalleryEntry }) {
  const { kind, thumbnail, duration } = entry;
  const isChosen = media.isChosen(entry);
  // A video shows its duration where a photo has its selection mark. Both report their state
  // through `aria-checked`.
  const isVideo = kind === 'video';
  return (
    <Pressable
      press="none"
      role="checkbox"
      aria-checked={isChosen}
      className={styles.cell}
      label={t(isVideo ? 'video' : 'image')}
      disabled={media.isAlbumCellDisabled(entry)}
      onClick={() => media.toggleAlbumAsset(entry)}
    >
      <AppImage source="file" path={thumbnail} className={styles.picture} />
      {isVideo ? (
        <span className={styles.duration}>{formatVideoDuration(duration)}</span>
      ) : (
        <SelectionMark isChosen={isChosen} />
      )}
    </Pressable>
  );
});

/**
 * A photo that isn't chosen keeps an empty mark with the same class.
 */
const SelectionMark = ({ isChosen }: { isChosen: boolean }) =>
  isChosen ? (
    <AppImage source="asset" path="assets/images/post_asset_true_16.svg" className={styles.mark} />
  ) : (
    <span className={styles.mark} />
  );
