import { type RefObject, useEffect } from 'react';
import { useServices } from '@/app/services';
import { isAppVisible } from '@/device/lifecycle';

/** Pauses a video while it isn't visible, another page covers it, or the app is hidden. */
export function usePauseWhenHidden(video: RefObject<HTMLVideoElement | null>, isVisible = true): void {
  const { lifecycle } = useServices().device;
  useEffect(() => {
    if (!isVisible) return;
    const player = video.current!;
    const pauseIfHidden = () => isAppVisible(lifecycle.state) || player.pause();
    // A video that was just recorded may start to play by itself after the app was hidden.
    player.addEventListener('play', pauseIfHidden);
    const stopListening = lifecycle.listen(pauseIfHidden);
    return () => {
      player.removeEventListener('play', pauseIfHidden);
      stopListening();
      player.pause();
    };
  }, [video, isVisible, lifecycle]);
}
