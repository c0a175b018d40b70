const DOUBLE_TAP_MS = 260;

interface TapHandlers {
  onTap(event: MouseEvent): void;
  onDoubleTap(event: MouseEvent): void;
}

/**
 * Reports single and double taps. In a series of quick taps, each tap after the first counts as a double tap.
 * Returns a disposer.
 */
export function addTapListener(element: HTMLElement, { onTap, onDoubleTap }: TapHandlers): () => void {
  let lastTap: MouseEvent | undefined;
  /** Runs while `lastTap` may still become a double tap. */
  let timer: ReturnType<typeof setTimeout> | undefined;

  const reportSingleTap = () => {
    const tap = lastTap!;
    lastTap = undefined;
    timer = undefined;
    onTap(tap);
  };
  const onClick = (event: MouseEvent) => {
    clearTimeout(timer);
    const isDoubleTap = lastTap !== undefined && event.timeStamp - lastTap.timeStamp < DOUBLE_TAP_MS;
    if (isDoubleTap) {
      lastTap = event;
      timer = undefined;
      onDoubleTap(event);
      return;
    }
    // Report the previous tap first. On a busy phone, its timer may not have fired in time.
    if (timer !== undefined) reportSingleTap();
    lastTap = event;
    timer = setTimeout(reportSingleTap, DOUBLE_TAP_MS);
  };
  element.addEventListener('click', onClick);
  return () => {
    clearTimeout(timer);
    element.removeEventListener('click', onClick);
  };
}
