/*
 * Lets the user swipe through the album in full size, select entries and confirm. Scrolling
 * reports the entry in view to `album.preview`, it comes back as the `entry` prop, and that
 * decides which slides get content. Code sets the scroll position just once, on opening, so it
 * never works against the user's finger.
 */
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import type { GalleryEntry } from '@/device/gallery';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { AppImage } from '@/ui_kit/images/AppImage';
import { usePicture } from '@/ui_kit/images/usePicture';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { usePauseWhenHidden } from '@/ui_kit/video/usePauseWhenHidden';
import type { AlbumController } from './AlbumController';
import styles from './AlbumPreview.module.css';
import { DoneButton } from './DoneButton';
import { SelectionMark } from './SelectionMark';

interface AlbumPreviewProps {
  album: AlbumController;
  entry: GalleryEntry;
}

/** Shows the album's entries in full size, one per page. */
export const AlbumPreview = observer(function AlbumPreview({ album, entry }: AlbumPreviewProps) {
  const pager = useRef<HTMLDivElement>(null);
  // These are all entries and not just `shown`, so swiping can go beyond what the grid has
  // rendered so far.
  const { entries } = album;
  // Compare paths, because the album is reloaded with new objects whenever a photo is added.
  const isCurrent = ({ path }: GalleryEntry) => path === entry.path;
  const currentIndex = entries.findIndex(isCurrent);
  // Scroll only once. Afterwards, the scroll position determines the current entry.
  const firstIndex = useRef(currentIndex);
  // A layout effect runs before the browser paints, so the first entry doesn't flash up. Index 3
  // in a pager 400 pixels wide starts at 1200.
  useLayoutEffect(() => {
    pager.current!.scrollLeft = firstIndex.current * pager.current!.clientWidth;
  }, []);
  useStatusBarTone('light');
  // Clearing `previewed` makes the page drop this preview, while the album and its selection stay.
  useBackHandler(() => album.preview(undefined));
  const updateCurrent = () => {
    // Rounding changes the current entry halfway between two slides: at a width of 400, an offset
    // of 500 gives index 1 and 700 gives index 2. An index outside the list keeps the present
    // entry.
    const { scrollLeft, clientWidth } = pager.current!;
    album.preview(entries[Math.round(scrollLeft / clientWidth)] ?? entry);
  };
  // Each entry gets a slide, even an empty one, because the offset is calculated as index times
  // width. Only the current entry and its direct neighbours are filled: at index 5 these are 4, 5
  // and 6.
  return (
    <section className={styles.preview} data-testid="album_preview">
      <div ref={pager} className={styles.pager} onScroll={updateCurrent}>
        {entries.map((each, index) => (
          <div key={each.path} className={styles.slide}>
            {Math.abs(index - currentIndex) <= 1 && (
              <FullSizeEntry entry={each} isVisible={isCurrent(each)} />
            )}
          </div>
        ))}
      </div>
      <header className={styles.top}>
        <NavBackButton color="#ffffff" />
        <SelectionMark album={album} entry={entry} />
      </header>
      <footer className={styles.bottom}>
        <DoneButton album={album} />
      </footer>
    </section>
  );
});

interface FullSizeEntryProps {
  entry: GalleryEntry;
  isVisible: boolean;
}

const FullSizeEntry = ({ entry, isVisible }: FullSizeEntryProps) =>
  entry.kind === 'image' ? (
    <AppImage source="file" path={entry.preview} fit="contain" className={styles.full} />
  ) : (
    <FullSizeVideo path={entry.preview} isVisible={isVisible} />
  );

function FullSizeVideo({ path, isVisible }: { path: string; isVisible: boolean }) {
  const { src } = usePicture(path);
  const video = useRef<HTMLVideoElement>(null);
  // Neighbouring slides stay mounted, so a video that is swiped out of view has to be paused
  // explicitly.
  usePauseWhenHidden(video, isVisible);
  // biome-ignore lint/a11y/useMediaCaption: the user's own video has none
  return <video ref={video} className={styles.full} src={src} controls playsInline />;
}
