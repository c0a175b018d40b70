import { type RefObject, useEffect } from 'react';
import { useServices } from '@/app/services';

/** Pauses a player once it is out of sight, another page lies over it or the app isn't seen: it would be heard on. */
export function usePauseUnseen(video: RefObject<HTMLVideoElement | null>, isInSight = true): void {
  const { lifecycle } = useServices().device;
  useEffect(() => {
    const player = video.current!;
    return isInSight ? lifecycle.whileSeen(() => () => player.pause()) : undefined;
  }, [video, isInSight, lifecycle]);
}
