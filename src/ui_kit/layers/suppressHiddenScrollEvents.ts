/**
 * Suppresses the scroll event that browsers send when a page is hidden while it still scrolls. The scroll
 * position is 0 by then, so the page would conclude that the user has scrolled to the top. Returns a
 * disposer.
 */
export function suppressHiddenScrollEvents(): () => void {
  const onScroll = (event: Event) => {
    const isHidden = (event.target as Element).clientHeight === 0;
    if (isHidden) event.stopPropagation();
  };
  addEventListener('scroll', onScroll, true);
  return () => removeEventListener('scroll', onScroll, true);
}
