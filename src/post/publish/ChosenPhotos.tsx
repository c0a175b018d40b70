import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { ReorderableGrid } from '@/ui_kit/reorder/ReorderableGrid';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import styles from './chosenMedia.module.css';
import type { MediaChoice } from './MediaChoice';
import type { PostDraft } from './PostDraft';

/** The photos of a new post in their order: held for a moment, one can be moved. */
export const ChosenPhotos = observer(function ChosenPhotos(props: { draft: PostDraft; media: MediaChoice }) {
  const { draft, media } = props;
  const grid = useRef<HTMLDivElement>(null);
  const show = (start: number) =>
    openViewer({
      items: draft.media.map(({ preview: url, path: full }) => ({ url, full })),
      start,
      tapCloses: true,
      placeOf: (index) => grid.current?.querySelectorAll('[data-photo]')[index],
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
              onClick={() => show(index)}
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
