import { findHorizontalScroller } from './findHorizontalScroller';

/**
 * Suppresses sideways swipes that scroll nothing, because the browser would go back in its history and leave
 * the app. Returns a disposer.
 */
export function preventHistorySwipe(phone: HTMLElement): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let start = { x: 0, y: 0 };
  phone.addEventListener(
    'touchstart',
    ({ touches: [finger] }) => {
      start = { x: finger!.clientX, y: finger!.clientY };
    },
    { signal, passive: true },
  );
  phone.addEventListener(
    'touchmove',
    (event) => {
      const [finger, second] = event.touches;
      const [x, y] = [finger!.clientX - start.x, finger!.clientY - start.y];
      if (second || !event.cancelable || Math.abs(x) <= Math.abs(y)) return;
      const touched = event.target as Element;
      // Text fields scroll by themselves if their text is too long.
      const canScroll =
        touched.closest('input, textarea, [contenteditable]') || findHorizontalScroller(touched, x, phone);
      if (!canScroll) event.preventDefault();
    },
    { signal, passive: false },
  );
  return () => listeners.abort();
}
