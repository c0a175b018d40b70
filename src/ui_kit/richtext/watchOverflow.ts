let observer: ResizeObserver | undefined;

/** Marks a folded text that holds more than it shows. All texts share one observer, told after the layout is done. */
export function watchOverflow(box: HTMLElement | null) {
  if (!box) return;
  observer ??= new ResizeObserver((entries) => {
    const texts = entries.map(({ target }) => target as HTMLElement);
    const long = texts.map(({ scrollHeight, clientHeight }) => scrollHeight > clientHeight + 1);
    texts.forEach((text, index) => {
      if (text.dataset.expanded === 'false') text.dataset.long = String(long[index]);
    });
  });
  observer.observe(box);
  return () => observer?.unobserve(box);
}
