const BOTTOM = 'bottom';
const TOP = 'top';
/** Whoever sees nothing happen presses again: the browser goes on while the page is busy, and must not reach the end. */
const PRESSES = 5;

/**
 * The phone's back button and gesture. The browser's history holds some entries above the app's first. A press leads
 * down, and from there the app goes forward again to the top: were it to add another entry, the browser would leave the
 * app at the next press, unless the user has touched the page in between. Before his first touch every press does.
 * Presses that a busy page hears of together are one.
 */
export class BackButton {
  constructor(private readonly onPress: () => void) {
    if (history.state !== TOP) {
      history.replaceState(BOTTOM, '');
      for (let press = 1; press < PRESSES; press++) history.pushState(BOTTOM, '');
      history.pushState(TOP, '');
    }
    window.addEventListener('popstate', this.step);
  }

  /** Ends the app: closes its window or, where a page may not do that, goes back to what was there before. */
  async leave(): Promise<void> {
    window.removeEventListener('popstate', this.step);
    window.close();
    const first = navigation.entries().find((entry) => entry.sameDocument)!;
    await navigation.traverseTo(first.key).finished;
    // A new entry ends the history here: its length then tells whether anything lies before the app.
    history.pushState(null, '');
    if (history.length > 2) history.go(-2);
    else location.replace('about:blank');
  }

  private readonly step = ({ state }: PopStateEvent) => {
    // An app link that arrives is a step, too, but forward: the press that follows must count.
    if (state !== BOTTOM && state !== TOP) return history.replaceState(TOP, '');
    if (state === BOTTOM) return history.forward();
    (backAbove() ?? this.onPress)();
  };
}

const above: (() => void)[] = [];

/** What a press does while something lies over the whole app; Escape does the same. */
export const backAbove = (): (() => void) | undefined => above.at(-1);

/** What lies over the whole app, as another company's screen does, gets the presses. Returns the way to stop. */
export function onBackButton(onPress: () => void): () => void {
  above.push(onPress);
  return () => above.splice(above.lastIndexOf(onPress), 1);
}
