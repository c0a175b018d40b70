/** A second tap within this time (in ms) makes it a double one. */
const DOUBLE = 260;

interface TapHandlers {
  taps(event: MouseEvent): void;
  tapsTwice(event: MouseEvent): void;
}

/** Tells one tap on an element from two. Returns the way to stop. */
export function followTaps(element: HTMLElement, { taps, tapsTwice }: TapHandlers): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let first: MouseEvent;
  const tap = () => {
    waiting = undefined;
    taps(first);
  };
  const onClick = (event: MouseEvent) => {
    clearTimeout(waiting);
    if (waiting !== undefined && event.timeStamp - first.timeStamp < DOUBLE) {
      waiting = undefined;
      tapsTwice(event);
      return;
    }
    // A busy phone hears of two slow taps at once.
    if (waiting !== undefined) tap();
    first = event;
    waiting = setTimeout(tap, DOUBLE);
  };
  element.addEventListener('click', onClick);
  return () => {
    clearTimeout(waiting);
    element.removeEventListener('click', onClick);
  };
}
