/** A second tap within this time (in ms) makes it a double one. */
const DOUBLE = 260;

interface TapHandlers {
  taps(event: MouseEvent): void;
  tapsTwice(event: MouseEvent): void;
}

/** Tells one tap on an element from two. Returns the way to stop. */
export function followTaps(element: HTMLElement, { taps, tapsTwice }: TapHandlers): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const onClick = (event: MouseEvent) => {
    if (waiting === undefined) {
      waiting = setTimeout(() => {
        waiting = undefined;
        taps(event);
      }, DOUBLE);
    } else {
      clearTimeout(waiting);
      waiting = undefined;
      tapsTwice(event);
    }
  };
  element.addEventListener('click', onClick);
  return () => {
    clearTimeout(waiting);
    element.removeEventListener('click', onClick);
  };
}
