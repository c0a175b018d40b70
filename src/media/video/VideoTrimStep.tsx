import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { useBackHandler, useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Page } from '@/ui_kit/layout/Page';
import { usePauseWhenHidden } from '@/ui_kit/video/usePauseWhenHidden';
import { useVideo } from '@/ui_kit/video/useVideo';
import { TrimBar } from './TrimBar';
import type { VideoEditController } from './VideoEditController';
import styles from './VideoTrimStep.module.css';

/** The first step for long videos: the user selects the part that will be posted. */
export const VideoTrimStep = observer(function VideoTrimStep({ editor }: { editor: VideoEditController }) {
  const { asset, clip, isPlaying, isCutting, cutClip } = editor;
  const { src } = useVideo(asset.path);
  const video = useRef<HTMLVideoElement>(null);
  usePauseWhenHidden(video);
  const close = useClose();
  // Dragging a handle near the screen's edge can trigger the back gesture, which must not close the page.
  useBackHandler(doNothing);
  useEffect(() => {
    const player = video.current!;
    if (!isPlaying) return player.pause();
    // The clip's end is rounded, so it can be later than the video's end. In that case, `contains` is still
    // true at the end, and the player would restart at 0 instead of the clip's start.
    const hasEnded = player.currentTime >= player.duration;
    if (hasEnded || !clip.contains(player.currentTime)) player.currentTime = clip.start;
    player.play().catch(() => editor.setPlaying(false));
  }, [editor, clip, isPlaying]);
  return (
    <Page
      title={t('selectClip')}
      onBack={() => close()}
      scrolls={false}
      testId="video_trim"
      end={
        <Pressable className={styles.next} disabled={isCutting} onClick={cutClip}>
          {t('next')}
        </Pressable>
      }
      bottom={<TrimBar editor={editor} video={video} />}
    >
      <div className={styles.stage}>
        <div className={styles.progress} data-running={isCutting} />
        {/* biome-ignore lint/a11y/useMediaCaption: the user's own video has none */}
        <video
          ref={video}
          className={styles.video}
          src={src}
          playsInline
          onPause={() => editor.setPlaying(false)}
        />
        <Pressable label={t('video')} aria-pressed={isPlaying} onClick={() => editor.setPlaying(!isPlaying)}>
          <AppImage
            source="asset"
            path={`assets/images/video_edit_${isPlaying ? 'pause' : 'play'}_80.svg`}
            width={80}
            height={80}
          />
        </Pressable>
      </div>
    </Page>
  );
});

const doNothing = () => {};
