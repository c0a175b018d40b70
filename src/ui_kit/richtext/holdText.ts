/**
 * Whoever unfolds a text reads on where he was, also at the newest end of a chat, which scrolls from there. Whoever folds
 * it further down finds its beginning.
 */
export function holdText(text: HTMLElement, isFolding: boolean): void {
  const list = text.closest('[data-scroller], [role="log"]');
  if (!list) return;
  const row = text.closest('article') ?? text;
  const edge = topOf(list);
  // A page's bar may lie over the list's beginning.
  const top = isFolding && topOf(text) < edge ? edge + list.clientHeight / 8 : topOf(row);
  const hold = () => {
    list.scrollTop += topOf(row) - top;
    if (text.getAnimations().length > 0) requestAnimationFrame(hold);
  };
  requestAnimationFrame(hold);
}

const topOf = (element: Element) => element.getBoundingClientRect().top;
