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

/** The album's entries one by one in full size. */
export const AlbumPreview = observer(function AlbumPreview({ album, entry }: AlbumPreviewProps) {
  const pager = useRef<HTMLDivElement>(null);
  const { all } = album;
  // Each photo that still comes in brings the whole album anew.
  const isSeen = ({ path }: GalleryEntry) => path === entry.path;
  const current = all.findIndex(isSeen);
  const first = useRef(current);
  useLayoutEffect(() => {
    pager.current!.scrollLeft = first.current * pager.current!.clientWidth;
  }, []);
  useStatusBarTone('light');
  useBackHandler(() => album.preview(undefined));
  const follow = () => {
    const { scrollLeft, clientWidth } = pager.current!;
    album.preview(all[Math.round(scrollLeft / clientWidth)] ?? entry);
  };
  return (
    <section className={styles.preview} data-testid="album_preview">
      <div ref={pager} className={styles.pager} onScroll={follow}>
        {all.map((each, index) => (
          <div key={each.path} className={styles.slide}>
            {Math.abs(index - current) <= 1 && <Full entry={each} isInSight={isSeen(each)} />}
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

interface FullProps {
  entry: GalleryEntry;
  isInSight: boolean;
}

const Full = ({ entry, isInSight }: FullProps) =>
  entry.kind === 'image' ? (
    <AppImage source="file" path={entry.preview} fit="contain" className={styles.full} />
  ) : (
    <FullVideo path={entry.preview} isInSight={isInSight} />
  );

function FullVideo({ path, isInSight }: { path: string; isInSight: boolean }) {
  const { address } = usePicture(path);
  const video = useRef<HTMLVideoElement>(null);
  usePauseWhenHidden(video, isInSight);
  // biome-ignore lint/a11y/useMediaCaption: the user's own video has none
  return <video ref={video} className={styles.full} src={address} controls playsInline />;
}
