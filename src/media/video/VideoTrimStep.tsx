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

/** The first step of a long video: which part of it is taken. */
export const VideoTrimStep = observer(function VideoTrimStep({ editor }: { editor: VideoEditController }) {
  const { asset, clip, playing, processing, cutClip } = editor;
  const { address } = useVideo(asset.path);
  const video = useRef<HTMLVideoElement>(null);
  usePauseWhenHidden(video);
  const close = useClose();
  // A finger that misses a handle at the screen's edge must not cost the work: only the arrow leaves.
  useBackHandler(ignore);
  useEffect(() => {
    const player = video.current!;
    if (!playing) return player.pause();
    // Its length in whole seconds may lie beyond its end, from where a player would begin anew.
    const isOver = player.currentTime >= player.duration;
    if (isOver || !clip.holds(player.currentTime)) player.currentTime = clip.start;
    player.play().catch(() => editor.setPlaying(false));
  }, [editor, clip, playing]);
  return (
    <Page
      title={t('selectClip')}
      onBack={() => close()}
      scrolls={false}
      testId="video_trim"
      end={
        <Pressable className={styles.next} disabled={processing} onClick={cutClip}>
          {t('next')}
        </Pressable>
      }
      bottom={<TrimBar editor={editor} video={video} />}
    >
      <div className={styles.stage}>
        <div className={styles.line} data-running={processing} />
        {/* biome-ignore lint/a11y/useMediaCaption: the user's own video has none */}
        <video
          ref={video}
          className={styles.video}
          src={address}
          playsInline
          onPause={() => editor.setPlaying(false)}
        />
        <Pressable label={t('video')} aria-pressed={playing} onClick={() => editor.setPlaying(!playing)}>
          <AppImage
            source="asset"
            path={`assets/images/video_edit_${playing ? 'pause' : 'play'}_80.svg`}
            width={80}
            height={80}
          />
        </Pressable>
      </div>
    </Page>
  );
});

const ignore = () => {};
