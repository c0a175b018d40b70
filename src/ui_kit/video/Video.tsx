import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { useServices } from '@/app/services';
import { useIsCovered } from '../layers/useIsCovered';
import type { Playback } from './Playback';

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
  const isCovered = useIsCovered();
  useEffect(() => playback.setCovered(isCovered), [playback, isCovered]);
  useEffect(
    () => lifecycle.listen((state) => playback.setAway(state !== 'resumed' && state !== 'inactive')),
    [playback, lifecycle],
  );
  return (
    // biome-ignore lint/a11y/useMediaCaption: people's own videos have none
    <video
      ref={(player) => (player ? playback.connect(player) : undefined)}
      className={className}
      src={address}
      loop={loops}
      playsInline
    />
  );
});
