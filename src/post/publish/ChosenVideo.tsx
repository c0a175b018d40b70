/*
 * Sizes the cover of a draft's video and places the buttons over it. Playing opens a viewer with
 * this single video, removing empties the draft's media, and editing the cover is left to
 * `MediaPicker`. `coverSize` calculates in design units, which `w` converts for the style.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { w } from '@/ui_kit/layout/units';
import { openViewer } from '@/ui_kit/viewer/openViewer';
import { VideoBars } from '@/ui_kit/viewer/VideoBars';
import styles from './chosenMedia.module.css';
import type { MediaPicker } from './MediaPicker';
import type { PostDraft } from './PostDraft';
import type { StoredVideo } from './PostDrafts';

interface ChosenVideoProps {
  draft: PostDraft;
  video: StoredVideo;
  media: MediaPicker;
}

/** Shows the cover of a new post's video, with buttons to play, edit and remove it. */
export const ChosenVideo = observer(function ChosenVideo({ draft, video, media }: ChosenVideoProps) {
  const { coverUrl, videoUrl, coverWidth, coverHeight } = video;
  const { width, height } = coverSize(coverWidth, coverHeight);
  const box = useRef<HTMLDivElement>(null);
  const play = () =>
    openViewer({
      items: [{ url: videoUrl, cover: coverUrl, isVideo: true }],
      controls: VideoBars,
      // A function, because the ref is still null during the first render. It ignores the index,
      // as there is just one item.
      thumbnailOf: () => box.current,
    });
  return (
    <div
      ref={box}
      className={styles.video}
      style={{ width: w(width), height: w(height) }}
      data-testid="publish_video"
    >
      <AppImage source="file" path={coverUrl} className={styles.picture} />
      <Pressable className={styles.play} label={t('preview')} onClick={play}>
        <AppImage source="asset" path="assets/images/post_media_play_20.svg" width={20} />
      </Pressable>
      <Pressable className={styles.remove} label={t('deleteIt')} onClick={() => draft.setMedia([])}>
        <AppImage source="asset" path="assets/images/post_media_delete_18.svg" width={18} />
      </Pressable>
      <Pressable press="none" className={styles.edit} onClick={media.editCover}>
        {t('editCover')}
      </Pressable>
    </div>
  );
});

// In units of 1/375 of the screen width.
const SHORT_SIDE = 112;
const MAX_LONG_SIDE = 150;

/** Returns the size of a video's cover. Very tall or very wide covers are cropped. */
function coverSize(width: number, height: number) {
  // At least 1, whichever side is longer. Both sides must be greater than 0.
  const ratio = Math.max(width, height) / Math.min(width, height);
  // A cover of 1080 by 1920 has a ratio of about 1.78, which would give 199, so its height is
  // limited to 150. At 640 by 480 the ratio is 1.33 and the width becomes about 149, just below
  // the limit.
  const longSide = Math.min(SHORT_SIDE * ratio, MAX_LONG_SIDE);
  // A square cover takes the second branch and becomes 112 by 112.
  return width < height ? { width: SHORT_SIDE, height: longSide } : { width: longSide, height: SHORT_SIDE };
}
