import { type RefObject, useEffect } from 'react';
import { addLongPressListener } from '../gestures/addLongPressListener';
import type { Playback } from './Playback';

/** Plays a video at double speed while the user holds a finger on it. */
export function useHoldToFastForward(stage: RefObject<HTMLElement | null>, playback: Playback): void {
  useEffect(
    () =>
      addLongPressListener(stage.current!, {
        onLongPress: () => playback.setFastForward(true),
        onEnd: () => playback.setFastForward(false),
      }),
    [stage, playback],
  );
}
