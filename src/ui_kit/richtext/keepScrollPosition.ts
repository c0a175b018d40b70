/**
 * Keeps a list row in place on the screen while its text expands or collapses. If the text collapses while
 * its beginning is above the viewport, scrolls to the beginning instead.
 */
export function keepScrollPosition(text: HTMLElement, isCollapsing: boolean): void {
  const list = text.closest('[data-scroller], [role="log"]');
  if (!list) return;
  const row = text.closest('article') ?? text;
  const listTop = topOf(list);
  const startsAboveList = isCollapsing && topOf(text) < listTop;
  // The page's title bar may cover the top of the list, so leave some space there.
  const targetTop = startsAboveList ? listTop + list.clientHeight / 8 : topOf(row);
  const adjust = () => {
    list.scrollTop += topOf(row) - targetTop;
    if (text.getAnimations().length > 0) requestAnimationFrame(adjust);
  };
  requestAnimationFrame(adjust);
}

const topOf = (element: Element) => element.getBoundingClientRect().top;
