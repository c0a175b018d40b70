/**
 * Browsers call a style loaded also when a page came in its place, as before the login to a hotel's network. Whoever
 * waits for it would show his page without it, and never ask for it again.
 */
export function refuseFalseStyles(): void {
  const refuse = (event: Event) => {
    const { target } = event;
    if (!(target instanceof HTMLLinkElement) || target.rel !== 'stylesheet') return;
    if (target.sheet?.cssRules.length) return;
    event.stopImmediatePropagation();
    target.dispatchEvent(new Event('error'));
  };
  // It doesn't bubble, but begins here.
  document.addEventListener('load', refuse, { capture: true });
}
