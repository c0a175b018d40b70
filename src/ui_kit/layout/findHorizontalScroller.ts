/** Returns the innermost element around `touched` that a sideways drag by `x` pixels can scroll. */
export function findHorizontalScroller(touched: Element, x: number, phone: Element): HTMLElement | undefined {
  for (let element: Element | null = touched; element && element !== phone; element = element.parentElement) {
    const { scrollLeft, scrollWidth, clientWidth } = element;
    const canScroll = x > 0 ? scrollLeft > 0 : scrollLeft + clientWidth < scrollWidth - 1;
    if (canScroll && /auto|scroll/.test(getComputedStyle(element).overflowX)) return element as HTMLElement;
  }
  return undefined;
}
