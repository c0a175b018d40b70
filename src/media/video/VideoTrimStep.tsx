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
  const { asset, player, isCutting, cutClip } = editor;
  const { src } = useVideo(asset.path);
  const video = useRef<HTMLVideoElement>(null);
  usePauseWhenHidden(video);
  const close = useClose();
  // Dragging a handle near the screen's edge can trigger the back gesture, which must not close the page.
  useBackHandler(doNothing);
  useEffect(() => player.connect(video.current!), [player]);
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
      bottom={<TrimBar editor={editor} />}
    >
      <div className={styles.stage}>
        <div className={styles.progress} data-running={isCutting} />
        {/* biome-ignore lint/a11y/useMediaCaption: the user's own video has none */}
        <video ref={video} className={styles.video} src={src} playsInline />
        <Pressable label={t('video')} aria-pressed={player.isPlaying} onClick={player.toggle}>
          <AppImage
            source="asset"
            path={`assets/images/video_edit_${player.isPlaying ? 'pause' : 'play'}_80.svg`}
            width={80}
            height={80}
          />
        </Pressable>
      </div>
    </Page>
  );
});

const doNothing = () => {};
