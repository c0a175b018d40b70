/*
 * Shows the video with its cover and a state icon, and turns gestures on the stage into actions.
 * Taps go to the page's controller, holding goes to the playback, and a double tap draws hearts
 * and likes the post. The frame's height comes from the cover's dimensions, so the layout is
 * settled before the video itself has loaded.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useRef } from 'react';
import { type TapEvent, useLikeBursts } from '@/feed/cards/useLikeBursts';
import type { Post } from '@/feed/store/Post';
import { LoadingLogo } from '@/ui_kit/feedback/LoadingLogo';
import { addTapListener } from '@/ui_kit/gestures/addTapListener';
import { AppImage } from '@/ui_kit/images/AppImage';
import { usePicture } from '@/ui_kit/images/usePicture';
import { w } from '@/ui_kit/layout/units';
import { AccessiblePlayButton } from '@/ui_kit/video/AccessiblePlayButton';
import type { Playback } from '@/ui_kit/video/Playback';
import { useHoldToFastForward } from '@/ui_kit/video/useHoldToFastForward';
import { useVideo } from '@/ui_kit/video/useVideo';
import { Video } from '@/ui_kit/video/Video';
import type { VideoPostController } from './VideoPostController';
import styles from './VideoStage.module.css';

interface VideoStageProps {
  /**
   * Owned by the parent, which also passes it to the comments sheet. The sheet moves this root
   * element and measures its first child, so the frame must remain the first child.
   */
  ref: RefObject<HTMLDivElement | null>;
  page: VideoPostController;
  post: Post;
}

/** The video. It handles taps on the whole area above the bottom bar. */
export const VideoStage = observer(function VideoStage({ ref, page, post }: VideoStageProps) {
  const { playback, isTextExpanded } = page;
  // A post without video data gets an empty cover and a width of 0, which `videoHeight` maps to
  // the maximum height.
  const { coverUrl = '', coverWidth = 0, coverHeight = 0, videoUrl } = post.video ?? {};
  // The empty default is turned into undefined, so that no picture is requested.
  const cover = usePicture(coverUrl || undefined);
  const { src, hasFailed } = useVideo(videoUrl);
  const { hearts, burst } = useLikeBursts();
  useTaps(ref, page, (event) => {
    burst(event);
    // A double tap only ever adds a like. Repeating it draws more hearts but doesn't take the like
    // back.
    if (!post.like) page.detail.togglePostLike();
  });
  useHoldToFastForward(ref, playback);
  return (
    <div ref={ref} className={styles.stage} data-card>
      <div className={styles.frame} style={{ height: w(videoHeight(coverWidth, coverHeight)) }}>
        {cover.src && <img className={styles.cover} src={cover.src} alt="" draggable={false} />}
        {src && <Video src={src} playback={playback} className={styles.video} isLooping />}
        {isTextExpanded && <span className={styles.shade} />}
        <PlaybackIcon playback={playback} isBroken={hasFailed || playback.hasFailed} />
      </div>
      <AccessiblePlayButton playback={playback} />
      {hearts}
    </div>
  );
});

/** A single tap pauses or continues the video, and a double tap likes the post. */
function useTaps(
  stage: RefObject<HTMLElement | null>,
  page: VideoPostController,
  onLike: (event: TapEvent) => void,
): void {
  // The callback is new on every render. Keeping the latest one in a ref lets the tap listener
  // stay registered and still see the current post.
  const latestOnLike = useRef(onLike);
  latestOnLike.current = onLike;
  useEffect(
    () =>
      addTapListener(stage.current!, {
        onTap: page.onTap,
        onDoubleTap: (event) => {
          // Double taps have no effect while the video is paused or loading.
          if (page.playback.isPlaying) latestOnLike.current(event);
        },
      }),
    [stage, page],
  );
}

interface PlaybackIconProps {
  playback: Playback;
  /**
   * True if either fetching the video or playing it has failed.
   */
  isBroken: boolean;
}

/** Shows why the video doesn't play at the moment. */
const PlaybackIcon = observer(function PlaybackIcon({ playback, isBroken }: PlaybackIconProps) {
  // Failure is checked before loading, so a broken video doesn't show an endless loading logo.
  if (isBroken) {
    const brokenImage = 'assets/source/image_broken.svg';
    return <AppImage source="asset" path={brokenImage} width={140} className={styles.centered} />;
  }
  if (playback.isLoading) return <CenteredLoadingLogo />;
  // Depends on the intention to play, so the play button appears only when playback is meant to be
  // paused.
  if (playback.shouldPlay) return null;
  return (
    <AppImage
      source="asset"
      path="assets/images/button_video_play_55.svg"
      width={55}
      className={`${styles.centered} ${styles.play}`}
    />
  );
});

export const CenteredLoadingLogo = () => (
  <span className={styles.centered}>
    <LoadingLogo size={30} />
  </span>
);

// In units of 1/375 of the screen width.
const SCREEN_WIDTH = 375;
/**
 * Wide videos are cropped at the sides: 3000 × 1000 would be 125 high and gets 190.
 */
const MIN_HEIGHT = 190;
/**
 * Tall videos are cropped: 1080 × 2400 would be about 833 high and gets 738.
 */
const MAX_HEIGHT = 738;

/** Returns the height of a video that is as wide as the screen. Very tall or very wide videos are cropped. */
function videoHeight(width: number, height: number): number {
  // Avoids a division by zero when the dimensions are unknown.
  if (width === 0) return MAX_HEIGHT;
  // Scales the height by the same factor as the width: 1920 × 1080 gives 1080 × 375 / 1920, about
  // 211, which is within the limits.
  const fullHeight = (height * SCREEN_WIDTH) / width;
  return Math.min(Math.max(fullHeight, MIN_HEIGHT), MAX_HEIGHT);
}
