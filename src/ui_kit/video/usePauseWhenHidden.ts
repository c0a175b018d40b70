import { type RefObject, useEffect } from 'react';
import { useServices } from '@/app/services';
import { isSeen } from '@/device/lifecycle';

/** Pauses a player once it is out of sight, another page lies over it or the app isn't seen: it would be heard on. */
export function usePauseWhenHidden(video: RefObject<HTMLVideoElement | null>, isInSight = true): void {
  const { lifecycle } = useServices().device;
  useEffect(() => {
    if (!isInSight) return;
    const player = video.current!;
    const follow = () => isSeen(lifecycle.state) || player.pause();
    // It may begin by itself once the app has gone: what was recorded until then comes a moment later.
    player.addEventListener('play', follow);
    const stopListening = lifecycle.listen(follow);
    return () => {
      player.removeEventListener('play', follow);
      stopListening();
      player.pause();
    };
  }, [video, isInSight, lifecycle]);
}
