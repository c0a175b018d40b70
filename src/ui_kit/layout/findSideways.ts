/** What lies under a finger or mouse and still has a way to go to the side, in the direction of its drag by `x`. */
export function findSideways(touched: Element, x: number, phone: Element): HTMLElement | undefined {
  for (let part: Element | null = touched; part && part !== phone; part = part.parentElement) {
    const { scrollLeft, scrollWidth, clientWidth } = part;
    const hasWay = x > 0 ? scrollLeft > 0 : scrollLeft + clientWidth < scrollWidth - 1;
    if (hasWay && /auto|scroll/.test(getComputedStyle(part).overflowX)) return part as HTMLElement;
  }
  return undefined;
}
