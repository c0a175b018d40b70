import type { KeyboardEvent } from 'react';

const steps: Record<string, number> = {
  ArrowLeft: -1,
  ArrowDown: -1,
  ArrowRight: 1,
  ArrowUp: 1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

/**
 * Returns the `onKeyDown` handler of a slider. It calls `onStep` with 1 or -1 when the user presses an arrow
 * key, and with an infinite step for Home and End. It also calls `preventDefault`, so that the page doesn't
 * scroll, and a picture viewer around the slider doesn't turn to another picture.
 */
export const onSliderKey = (onStep: (step: number) => void) => (event: KeyboardEvent) => {
  const step = steps[event.key];
  if (step === undefined) return;
  event.preventDefault();
  onStep(step);
};
