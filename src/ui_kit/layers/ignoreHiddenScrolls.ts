/**
 * A page or tab that is left while it still glides tells of one more step once it is hidden, and has neither a place nor
 * a size by then: whoever comes back would find its bar as at the page's beginning. Returns the way to stop.
 */
export function ignoreHiddenScrolls(): () => void {
  const listen = (event: Event) => {
    if ((event.target as Element).clientHeight === 0) event.stopPropagation();
  };
  addEventListener('scroll', listen, true);
  return () => removeEventListener('scroll', listen, true);
}
