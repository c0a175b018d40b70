import { observer } from 'mobx-react-lite';
import { type SyntheticEvent, useEffect } from 'react';
import { useServices } from '@/app/services';
import { isAppVisible } from '@/device/lifecycle';
import { useIsCovered } from '../layers/useIsCovered';
import type { Playback } from './Playback';
import { usePlayable } from './usePlayable';

interface VideoProps {
  /** The URL that `useVideo` returns. */
  src: string;
  playback: Playback;
  isLooping?: boolean;
  className?: string;
}

/** A video element that `playback` controls. It pauses while another page covers it or the app is hidden. */
export const Video = (props: VideoProps) => (
  // The key discards the converted copy of the previous video.
  <PlayableVideo key={props.src} {...props} />
);

const PlayableVideo = observer(function PlayableVideo(props: VideoProps) {
  const { src, playback, isLooping = false, className } = props;
  const { lifecycle } = useServices().device;
  const playable = usePlayable(src);
  const isCovered = useIsCovered();
  useEffect(() => playback.setCovered(isCovered), [playback, isCovered]);
  useEffect(() => {
    const update = () => playback.setAppHidden(!isAppVisible(lifecycle.state));
    // The app may have been hidden while the video was loading.
    update();
    return lifecycle.listen(update);
  }, [playback, lifecycle]);
  const convertIfRejected = (event: SyntheticEvent<HTMLVideoElement>) => {
    // `playback` must not report an error for a video that a converted copy is about to replace.
    if (playable.convertIfRejected(event.currentTarget)) event.stopPropagation();
  };
  return (
    // biome-ignore lint/a11y/useMediaCaption: users' videos have no captions
    <video
      key={playable.src}
      ref={(player) => (player ? playback.connect(player) : undefined)}
      className={className}
      src={playable.src}
      onErrorCapture={convertIfRejected}
      onLoadedMetadataCapture={convertIfRejected}
      loop={isLooping}
      playsInline
    />
  );
});
