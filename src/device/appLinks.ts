/**
 * Receives links that open a page of the app, such as quonapp://post?id=12 or /me_setting_theme. Links arrive
 * in the hash of the app's URL, when the app starts or while it runs:
 * http://localhost:8080/#quonapp://post?id=12.
 */
export class AppLinkSource {
  /** A link that arrived before `listen` was called. */
  private pendingLink = takeLink();
  private listener = (link: string) => {
    this.pendingLink = link;
  };

  constructor() {
    window.addEventListener('hashchange', () => {
      const link = takeLink();
      if (link) this.listener(link);
    });
  }

  listen(listener: (link: string) => void): void {
    this.listener = listener;
    if (this.pendingLink) listener(this.pendingLink);
  }
}

/** Returns the link in the app's URL, and removes it from the URL, so that a reload doesn't open it again. */
function takeLink(): string | undefined {
  const link = location.hash.slice(1);
  if (!/^\/|:\/\//.test(link)) return undefined;
  history.replaceState(history.state, '', location.pathname + location.search);
  return link;
}
