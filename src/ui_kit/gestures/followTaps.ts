/** A second tap within this time (in ms) makes it a double one. */
const DOUBLE = 260;

interface TapHandlers {
  taps(event: MouseEvent): void;
  tapsTwice(event: MouseEvent): void;
}

/** Tells one tap on an element from two. Whoever goes on tapping, as for more hearts, means no single one either. */
export function followTaps(element: HTMLElement, { taps, tapsTwice }: TapHandlers): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let last: MouseEvent | undefined;
  const tap = () => {
    const event = last!;
    last = waiting = undefined;
    taps(event);
  };
  const onClick = (event: MouseEvent) => {
    clearTimeout(waiting);
    const isAgain = last !== undefined && event.timeStamp - last.timeStamp < DOUBLE;
    // A busy phone hears of two slow taps at once.
    if (!isAgain && waiting !== undefined) tap();
    last = event;
    waiting = isAgain ? undefined : setTimeout(tap, DOUBLE);
    if (isAgain) tapsTwice(event);
  };
  element.addEventListener('click', onClick);
  return () => {
    clearTimeout(waiting);
    element.removeEventListener('click', onClick);
  };
}
