const DOUBLE_TAP_MS = 260;

interface TapHandlers {
  onTap(event: MouseEvent): void;
  onDoubleTap(event: MouseEvent): void;
}

/** Reports single and double taps on an element. Each further quick tap counts as another double tap. */
export function addTapListener(element: HTMLElement, { onTap, onDoubleTap }: TapHandlers): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let last: MouseEvent | undefined;
  const tap = () => {
    const event = last!;
    last = timer = undefined;
    onTap(event);
  };
  const onClick = (event: MouseEvent) => {
    clearTimeout(timer);
    const isDoubleTap = last !== undefined && event.timeStamp - last.timeStamp < DOUBLE_TAP_MS;
    // On a busy phone, the second of two slow taps can arrive before the timer of the first has fired.
    if (!isDoubleTap && timer !== undefined) tap();
    last = event;
    timer = isDoubleTap ? undefined : setTimeout(tap, DOUBLE_TAP_MS);
    if (isDoubleTap) onDoubleTap(event);
  };
  element.addEventListener('click', onClick);
  return () => {
    clearTimeout(timer);
    element.removeEventListener('click', onClick);
  };
}
