const texts = new Set<HTMLElement>();
let observer: ResizeObserver | undefined;

/**
 * Sets `data-long` on a collapsed text element as soon as its text doesn't fit. Returns a disposer.
 *
 * A ResizeObserver runs after layout and before paint, so measuring there costs no extra layout, and the user
 * never sees the text without its toggle.
 */
export function markOverflow(text: HTMLElement): () => void {
  observer ??= createObserver();
  texts.add(text);
  observer.observe(text);
  return () => unobserve(text);
}

function createObserver(): ResizeObserver {
  // A font that loads late can make the text longer without changing the element's size. Observing the
  // element again triggers another measurement.
  document.fonts.addEventListener('loadingdone', () => {
    for (const text of texts) {
      observer?.unobserve(text);
      observer?.observe(text);
    }
  });
  return new ResizeObserver((entries) => {
    const overflowing = entries.filter(({ target }) => target.scrollHeight > target.clientHeight + 1);
    for (const { target } of overflowing) {
      // Stop observing the element first. Setting the attribute can change the element's size, and the
      // browser would report a ResizeObserver loop.
      unobserve(target as HTMLElement);
      (target as HTMLElement).dataset.long = '';
    }
  });
}

function unobserve(text: HTMLElement): void {
  texts.delete(text);
  observer?.unobserve(text);
}
