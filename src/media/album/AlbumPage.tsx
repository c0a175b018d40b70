/*
 * Shows the gallery as a grid that starts with a cell for adding files from the phone. One
 * `AlbumController` holds the state that the cells, the done button and the preview share. Setting
 * `previewed` on it opens the preview, and confirming closes the page with the chosen assets.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Spinner } from '@/ui_kit/buttons/Spinner';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { useReachedEnd } from '@/ui_kit/lists/useReachedEnd';
import { AlbumCell } from './AlbumCell';
import { AlbumController, type AlbumOptions } from './AlbumController';
import styles from './AlbumPage.module.css';
import { AlbumPreview } from './AlbumPreview';
import { DoneButton } from './DoneButton';

export default observer(function AlbumPage({ options }: { options: AlbumOptions }) {
  const close = useClose<GalleryAsset[]>();
  // `close` serves as the controller's `finish` callback, which is how the chosen assets reach the
  // opener of the page.
  const album = usePageController(
    ({ device }, signal) => new AlbumController(device.gallery, signal, options, close),
  );
  const { isSingleChoice, shown, previewed, isAdding } = album;
  // The browse cell is disabled while files are being added, because `isAdding` is a single flag:
  // a second batch that ended first would clear it too early, and `confirm` would stop waiting.
  return (
    <>
      <Page
        title={t('album')}
        start={<NavBackButton icon="close" />}
        end={!isSingleChoice && <DoneButton album={album} />}
        testId="album"
      >
        <div className={styles.grid}>
          <Pressable
            className={styles.browse}
            press="none"
            aria-busy={isAdding}
            disabled={isAdding}
            onClick={() => album.browse()}
          >
            <Icon name="assets/images/post_album_29.svg" width={29} color="var(--icon)" />
            {t('chooseFromAlbum')}
            {isAdding && <Spinner />}
          </Pressable>
          {shown.map((entry) => (
            <AlbumCell key={entry.path} album={album} entry={entry} />
          ))}
        </div>
        <LoadMore album={album} />
      </Page>
      {previewed && <AlbumPreview album={album} entry={previewed} />}
    </>
  );
});

/** Renders more of the album when the user scrolls to this element below the grid. */
const LoadMore = observer(function LoadMore({ album }: { album: AlbumController }) {
  const end = useRef<HTMLDivElement>(null);
  // The entries are already loaded, so this only lengthens the visible part by 20 each time. With
  // 45 entries the grid shows 20, then 40, then all 45, and `hasMore` turns false.
  useReachedEnd(end, album.hasMore, album.showMore);
  return <div ref={end} />;
});
