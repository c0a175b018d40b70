const BOTTOM = 'bottom';
const TOP = 'top';
/**
 * Each press goes back by one history entry. With several entries, users don't leave the app when they press
 * repeatedly while the page is busy.
 */
const SPARE_ENTRIES = 5;

/**
 * Handles the phone's back button and gesture. The app adds a few entries to the browser's history. A press
 * goes back by one entry, and the app then goes forward to the top entry again. Several presses while the
 * page is busy count as one.
 *
 * Adding a new entry after each press wouldn't work: browsers skip entries that were added without a tap, and
 * would leave the app. For the same reason, a press before the user's first tap leaves the app.
 */
export class BackButton {
  constructor(private readonly onPress: () => void) {
    if (history.state !== TOP) {
      history.replaceState(BOTTOM, '');
      for (let entry = 1; entry < SPARE_ENTRIES; entry++) history.pushState(BOTTOM, '');
      history.pushState(TOP, '');
    }
    window.addEventListener('popstate', this.onPopState);
  }

  /**
   * Closes the window or, if the browser doesn't allow that, returns to the page that was open before the
   * app.
   */
  async leave(): Promise<void> {
    window.removeEventListener('popstate', this.onPopState);
    window.close();
    // Firefox before 147 and Safari before 26.2 have no Navigation API, which finds the app's first history
    // entry.
    if (!('navigation' in window)) return location.replace('about:blank');
    const first = navigation.entries().find((entry) => entry.sameDocument)!;
    await navigation.traverseTo(first.key).finished;
    // Adding an entry removes all later ones. Only the app's first entry and the new one remain, unless
    // another page was open before the app.
    history.pushState(null, '');
    if (history.length > 2) history.go(-2);
    else location.replace('about:blank');
  }

  private readonly onPopState = ({ state }: PopStateEvent) => {
    // An app link has added an entry. Mark it as the top, so that the next press works.
    if (state !== BOTTOM && state !== TOP) return history.replaceState(TOP, '');
    if (state === BOTTOM) return history.forward();
    (overlayBackHandler() ?? this.onPress)();
  };
}

const overlayHandlers: (() => void)[] = [];

/** Returns the handler of the back button and the Escape key while a screen covers the whole app. */
export const overlayBackHandler = (): (() => void) | undefined => overlayHandlers.at(-1);

/**
 * Handles the back button while a screen covers the whole app, such as the login page of an SDK. Returns a
 * disposer.
 */
export function onBackButton(onPress: () => void): () => void {
  overlayHandlers.push(onPress);
  return () => overlayHandlers.splice(overlayHandlers.lastIndexOf(onPress), 1);
}
