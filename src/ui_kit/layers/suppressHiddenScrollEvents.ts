/**
 * If a page is hidden while it still scrolls, browsers send one more scroll event, when its scroll position already
 * reads 0. Its listeners would take that for a scroll to the top, so these events are suppressed. Returns a disposer.
 */
export function suppressHiddenScrollEvents(): () => void {
  const listen = (event: Event) => {
    if ((event.target as Element).clientHeight === 0) event.stopPropagation();
  };
  addEventListener('scroll', listen, true);
  return () => removeEventListener('scroll', listen, true);
}
