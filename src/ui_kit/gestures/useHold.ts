import { type PointerEvent, useRef } from 'react';

interface HoldHandlers {
  begins(event: PointerEvent<HTMLElement>): void;
  moves?(event: PointerEvent<HTMLElement>): void;
  /** Called when the finger is lifted, or when the browser cancels the touch. */
  ends?(event: PointerEvent<HTMLElement>): void;
}

/** Returns the event handlers for an element that reacts while a finger is held on it. Further fingers are ignored. */
export function useHold({ begins, moves, ends }: HoldHandlers) {
  const pointerId = useRef<number>(undefined);
  const end = (event: PointerEvent<HTMLElement>) => {
    if (event.pointerId !== pointerId.current) return;
    pointerId.current = undefined;
    ends?.(event);
  };
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // A primary pointer means that no other finger is down, even if the end of the last touch was never reported.
      if (event.button !== 0 || (pointerId.current !== undefined && !event.isPrimary)) return;
      pointerId.current = event.pointerId;
      event.currentTarget.setPointerCapture(event.pointerId);
      begins(event);
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (event.pointerId === pointerId.current) moves?.(event);
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
}
