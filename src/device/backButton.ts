const BOTTOM = 'bottom';
const TOP = 'top';
/**
 * Extra history entries keep the app open if the user presses the back button repeatedly while the page is
 * busy.
 */
const SPARE_ENTRIES = 5;

/**
 * Handles the phone's back button and back gesture. The app adds a few entries to the browser's history. When
 * the user presses the back button, the browser goes back by one entry, and the app immediately goes forward
 * again.
 *
 * Don't add a new entry after each press instead: browsers skip entries that were added without a tap, so the
 * next press would leave the app. For the same reason, the back button leaves the app if the user hasn't
 * tapped anything yet.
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
    // Browsers without the Navigation API (Firefox before 147, Safari before 26.2) can't find the app's first
    // history entry, so show a blank page instead.
    if (!('navigation' in window)) return location.replace('about:blank');
    const first = navigation.entries().find((entry) => entry.sameDocument)!;
    await navigation.traverseTo(first.key).finished;
    // The new history entry replaces all entries after the app's first one. If more than two entries remain,
    // another page was open before the app.
    history.pushState(null, '');
    if (history.length > 2) history.go(-2);
    else location.replace('about:blank');
  }

  private readonly onPopState = ({ state }: PopStateEvent) => {
    // A link to a page of the app has added a history entry. Mark this entry as the top one, so that the back
    // button keeps working.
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
