const texts = new Set<HTMLElement>();
let observer: ResizeObserver | undefined;

/**
 * Marks a folded text that holds more than it shows. All texts share one observer: it speaks when the browser has
 * laid the page out and not yet painted it, so that measuring costs nothing and nothing is seen to jump.
 */
export function watchLength(text: HTMLElement) {
  observer ??= observe();
  texts.add(text);
  observer.observe(text);
  return () => forget(text);
}

function observe(): ResizeObserver {
  // In letters that come late a text may need another line, which its fold hides without a change of its size.
  document.fonts.addEventListener('loadingdone', () => {
    for (const text of texts) {
      observer?.unobserve(text);
      observer?.observe(text);
    }
  });
  return new ResizeObserver((entries) => {
    const long = entries.filter(({ target }) => target.scrollHeight > target.clientHeight + 1);
    for (const { target } of long) {
      // The mark may change its size, of which the browser would complain.
      forget(target as HTMLElement);
      (target as HTMLElement).dataset.long = '';
    }
  });
}

function forget(text: HTMLElement): void {
  texts.delete(text);
  observer?.unobserve(text);
}
