const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

/**
 * Lets the user move the focus through the tabs of a tab bar and the items of a menu with the left and right
 * arrow keys. Returns a disposer.
 */
export function moveFocusOnArrowKeys(): () => void {
  const onKeyDown = ({ key, target }: KeyboardEvent) => {
    const step = steps[key];
    const bar = (target as Element).closest('[role="tablist"], [role="menu"]');
    if (!step || !bar) return;
    const items = [...bar.querySelectorAll<HTMLElement>('[role="tab"], [role="menuitem"]')];
    const next = items[items.indexOf(target as HTMLElement) + step];
    // After the last item, continue with the first one, and the other way around.
    (next ?? items.at(step > 0 ? 0 : -1))?.focus();
  };
  document.addEventListener('keydown', onKeyDown);
  return () => document.removeEventListener('keydown', onKeyDown);
}
