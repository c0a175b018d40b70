/*
 * Shows the photos of a draft as tiles that can be reordered, removed, or opened in the
 * full-screen viewer. `draft` owns the list and its order, while `media` crops and removes photos.
 * Tiles, viewer and cropping all identify a photo by its index in `draft.media`, so they have to
 * keep the same order.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { ReorderableGrid } from '@/ui_kit/reorder/ReorderableGrid';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import type { Viewer, ViewerItem } from '@/ui_kit/viewer/Viewer';
import styles from './chosenMedia.module.css';
import type { MediaPicker } from './MediaPicker';
import type { PostDraft } from './PostDraft';

/** The photos of a new post. A long press picks one up to reorder it. */
export const ChosenPhotos = observer(function ChosenPhotos(props: { draft: PostDraft; media: MediaPicker }) {
  const { draft, media } = props;
  const grid = useRef<HTMLDivElement>(null);
  // Looks up the photo when the user starts to edit, not when the viewer opens. The `!` relies on
  // the index still being within the list.
  const cropAt = (index: number) => media.crop(draft.media[index]!);
  const openPhotoViewer = (start: number) =>
    openViewer({
      items: draft.media.map(toViewerItem),
      start,
      closesOnTap: true,
      controls: ({ viewer }) => <PhotoBars viewer={viewer} onEdit={cropAt} />,
      // The remove buttons have no `data-photo`, so the element at this index belongs to the photo
      // with the same index. The grid is searched at each call, because its tiles can change after
      // the viewer has opened.
      thumbnailOf: (index) => grid.current?.querySelectorAll('[data-photo]')[index],
    });
  return (
    <div ref={grid} data-testid="publish_photos">
      <ReorderableGrid onReorder={draft.movePhoto}>
        {draft.media.map((photo, index) => (
          <div key={photo.path} className={styles.tile}>
            <Pressable
              press="none"
              className={styles.photo}
              label={t('image')}
              data-photo
              onClick={() => openPhotoViewer(index)}
            >
              <AppImage source="file" path={photo.thumbnail} radius={10} className={styles.picture} />
            </Pressable>
            <Pressable className={styles.remove} label={t('deleteIt')} onClick={() => media.remove(photo)}>
              <AppImage source="asset" path="assets/images/post_media_delete_18.svg" width={18} />
            </Pressable>
          </div>
        ))}
      </ReorderableGrid>
    </div>
  );
});

/**
 * The viewer gets the preview and the photo's own file, while the tiles in the grid use the
 * `thumbnail`.
 */
const toViewerItem = ({ preview, path }: GalleryAsset): ViewerItem => ({ url: preview, fullSizeUrl: path });

interface PhotoBarsProps {
  viewer: Viewer;
  onEdit: (index: number) => void;
}

/** The bars above and below a photo in the full-screen viewer, with a button to crop it. */
const PhotoBars = observer(function PhotoBars({ viewer, onEdit }: PhotoBarsProps) {
  const edit = async () => {
    // The index is read before closing, so it doesn't depend on what the viewer does with its
    // state afterwards. Awaiting `close` makes sure that cropping starts only when the viewer has
    // finished closing.
    const { index } = viewer;
    await viewer.close();
    onEdit(index);
  };
  return (
    <>
      <header className={styles.top}>
        <NavBackButton color="#ffffff" onClick={viewer.close} />
      </header>
      <footer className={styles.bottom}>
        <AppButton height={26} radius={13} labelSize={11} background="#2a2b2e" onClick={edit}>
          {t('editImage')}
        </AppButton>
      </footer>
    </>
  );
});
