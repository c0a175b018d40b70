/**
 * Links that open the app, as quonapp://post?id=12. The browser hands them over behind the app's address:
 * http://localhost:8080/#quonapp://post?id=12 starts it with a link, or brings one while it runs. In the same way
 * #/me_setting_theme names one of the app's pages.
 */
export class AppLinkSource {
  /** The one that launched the app, or came while it started and nobody listened yet. */
  private waiting = takeLink();
  private listener = (link: string) => {
    this.waiting = link;
  };

  constructor() {
    window.addEventListener('hashchange', () => {
      const link = takeLink();
      if (link) this.listener(link);
    });
  }

  listen(listener: (link: string) => void): void {
    this.listener = listener;
    if (this.waiting) listener(this.waiting);
  }
}

/** A link is taken once: a reload doesn't open it again. */
function takeLink(): string | undefined {
  const link = location.hash.slice(1);
  if (!/^\/|:\/\//.test(link)) return undefined;
  history.replaceState(history.state, '', location.pathname + location.search);
  return link;
}
