import { observer } from 'mobx-react-lite';
import { type SyntheticEvent, useEffect } from 'react';
import { useServices } from '@/app/services';
import { isSeen } from '@/device/lifecycle';
import { useIsCovered } from '../layers/useIsCovered';
import type { Playback } from './Playback';
import { usePlayable } from './usePlayable';

interface VideoProps {
  /** What it plays, as `useVideo` gives it. */
  address: string;
  playback: Playback;
  loops?: boolean;
  className?: string;
}

/** Plays as its playback says, and never under another page or while the app isn't seen. */
export const Video = observer(function Video({ address, playback, loops = false, className }: VideoProps) {
  const { lifecycle } = useServices().device;
  const playable = usePlayable(address);
  const isCovered = useIsCovered();
  useEffect(() => playback.setCovered(isCovered), [playback, isCovered]);
  useEffect(() => {
    const follow = () => playback.setAway(!isSeen(lifecycle.state));
    // Whoever waited for it may have left the app meanwhile.
    follow();
    return lifecycle.listen(follow);
  }, [playback, lifecycle]);
  const rescue = (event: SyntheticEvent<HTMLVideoElement>) => {
    if (playable.rescue(event.currentTarget)) event.stopPropagation();
  };
  return (
    // biome-ignore lint/a11y/useMediaCaption: people's own videos have none
    <video
      key={playable.address}
      ref={(player) => (player ? playback.connect(player) : undefined)}
      className={className}
      src={playable.address}
      onErrorCapture={rescue}
      onLoadedMetadataCapture={rescue}
      loop={loops}
      playsInline
    />
  );
});
