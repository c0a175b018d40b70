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
      if (!scrollsSideways(event.target as Element, x, phone)) event.preventDefault();
    },
    { signal, passive: false },
  );
  return () => listening.abort();
}

/** Whether something under the finger still has a way to go in its direction, as a long text in its field may. */
function scrollsSideways(touched: Element, x: number, phone: Element): boolean {
  if (touched.closest('input, textarea, [contenteditable]')) return true;
  for (let part: Element | null = touched; part && part !== phone; part = part.parentElement) {
    const { scrollLeft, scrollWidth, clientWidth } = part;
    const hasWay = x > 0 ? scrollLeft > 0 : scrollLeft + clientWidth < scrollWidth - 1;
    if (hasWay && /auto|scroll/.test(getComputedStyle(part).overflowX)) return true;
  }
  return false;
}
