import { type PointerEvent, useRef } from 'react';

interface HoldHandlers {
  begins(event: PointerEvent<HTMLElement>): void;
  moves?(event: PointerEvent<HTMLElement>): void;
  /** Lifted, or taken away by the phone ("pointercancel"). */
  ends?(event: PointerEvent<HTMLElement>): void;
}

/**
 * What an element listens to that works as long as a finger rests on it. Another one that touches it meanwhile, or the
 * palm, neither begins anew nor lets go.
 */
export function useHold({ begins, moves, ends }: HoldHandlers) {
  const finger = useRef<number>(undefined);
  const end = (event: PointerEvent<HTMLElement>) => {
    if (event.pointerId !== finger.current) return;
    finger.current = undefined;
    ends?.(event);
  };
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // A first finger tells that none is left, also where nobody heard the last one go.
      if (event.button !== 0 || (finger.current !== undefined && !event.isPrimary)) return;
      finger.current = event.pointerId;
      event.currentTarget.setPointerCapture(event.pointerId);
      begins(event);
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (event.pointerId === finger.current) moves?.(event);
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
}
