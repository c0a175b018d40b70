import { type RefObject, useEffect } from 'react';
import { addLongPressListener } from '../gestures/addLongPressListener';
import type { Playback } from './Playback';

/** A video plays twice as fast while a finger rests on it. */
export function useHoldToFastForward(stage: RefObject<HTMLElement | null>, playback: Playback): void {
  useEffect(
    () =>
      addLongPressListener(
        stage.current!,
        () => playback.setFast(true),
        () => playback.setFast(false),
      ),
    [stage, playback],
  );
}
