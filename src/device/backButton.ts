const BOTTOM = 'bottom';
const TOP = 'top';
const LEAVE_MS = 300;

/**
 * The phone's back button and gesture. The browser's history holds one entry above the app's first: going back to
 * the first is a press, after which the one above is put back. A browser counts this only once the user has
 * touched the page; before that, going back leaves the app.
 */
export class BackButton {
  constructor(private readonly onPress: () => void) {
    if (history.state !== TOP) {
      history.replaceState(BOTTOM, '');
      history.pushState(TOP, '');
    }
    window.addEventListener('popstate', this.step);
  }

  /** Ends the app: closes its window or, where a page may not do that, goes back to what was there before. */
  leave(): void {
    window.removeEventListener('popstate', this.step);
    window.close();
    const nothingBefore = setTimeout(() => location.replace('about:blank'), LEAVE_MS);
    window.addEventListener('pagehide', () => clearTimeout(nothingBefore));
    history.go(-2);
  }

  private readonly step = ({ state }: PopStateEvent) => {
    // An app link that arrives is a step, too, but forward: the press that follows must count.
    if (state !== BOTTOM && state !== TOP) return history.replaceState(TOP, '');
    if (state === BOTTOM) history.pushState(TOP, '');
    (above.at(-1) ?? this.onPress)();
  };
}

const above: (() => void)[] = [];

/** What lies over the whole app, as another company's screen does, gets the presses. Returns the way to stop. */
export function onBackButton(onPress: () => void): () => void {
  above.push(onPress);
  return () => above.splice(above.lastIndexOf(onPress), 1);
}
