import { findSideways } from './findSideways';

/**
 * A browser takes a swipe to the side that nothing on the page follows for the way back in its history: whoever pulls
 * a row of faces beyond its start twice would have left the app. Here such a swipe does nothing.
 */
export function preventHistorySwipe(phone: HTMLElement): () => void {
  const listening = new AbortController();
  const { signal } = listening;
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
      // A long text scrolls in its field, too.
      const isFollowed =
        touched.closest('input, textarea, [contenteditable]') || findSideways(touched, x, phone);
      if (!isFollowed) event.preventDefault();
    },
    { signal, passive: false },
  );
  return () => listening.abort();
}
