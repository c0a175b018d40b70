let observer: ResizeObserver | undefined;

/**
 * Marks a folded text that holds more than it shows. All texts share one observer: it speaks when the browser has
 * laid the page out and not yet painted it, so that measuring costs nothing and nothing is seen to jump.
 */
export function watchLength(text: HTMLElement) {
  observer ??= new ResizeObserver((entries) => {
    const long = entries.filter(({ target }) => target.scrollHeight > target.clientHeight + 1);
    for (const { target } of long) {
      // The mark may change its size, of which the browser would complain.
      observer?.unobserve(target);
      (target as HTMLElement).dataset.long = '';
    }
  });
  observer.observe(text);
  return () => observer?.unobserve(text);
}
