import { type PointerEvent, useRef } from 'react';

interface HoldHandlers {
  onStart(event: PointerEvent<HTMLElement>): void;
  onMove?(event: PointerEvent<HTMLElement>): void;
  /** Called when the finger is lifted, or when the browser cancels the touch. */
  onEnd?(event: PointerEvent<HTMLElement>): void;
}

/**
 * Returns event handlers for an element that reacts while a finger is on it. If several fingers touch the
 * element, only the first one counts.
 */
export function useHold({ onStart, onMove, onEnd }: HoldHandlers) {
  const pointerId = useRef<number>(undefined);
  const end = (event: PointerEvent<HTMLElement>) => {
    if (event.pointerId !== pointerId.current) return;
    pointerId.current = undefined;
    onEnd?.(event);
  };
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // Ignore additional fingers. A primary pointer always starts a new touch, even if the browser didn't
      // report the end of the last one.
      if (event.button !== 0 || (pointerId.current !== undefined && !event.isPrimary)) return;
      pointerId.current = event.pointerId;
      event.currentTarget.setPointerCapture(event.pointerId);
      onStart(event);
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (event.pointerId === pointerId.current) onMove?.(event);
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
}
