/*
 * Plays the video at double speed during a long press on the stage, which must be mounted when the
 * effect runs.
 */
import { type RefObject, useEffect } from 'react';
import { addLongPressListener } from '../gestures/addLongPressListener';
import type { Playback } from './Playback';

export function useHoldToFastForward(stage: RefObject<HTMLElement | null>, playback: Playback): void {
  useEffect(
    () =>
      addLongPressListener(stage.current!, {
        // Has no effect while the video is paused.
        onLongPress: () => playback.setFastForward(true),
        onEnd: () => playback.setFastForward(false),
      }),
    [stage, playback],
  );
}
