/**
 * Links that open the app, as quonapp://post?id=12. The browser hands them over behind the app's address:
 * http://localhost:8080/#quonapp://post?id=12 starts it with a link, or brings one while it runs. In the same way
 * #/me_setting_theme names one of the app's pages.
 */
export class AppLinkSource {
  /** The link that launched the app. */
  readonly initial = takeLink();

  /** Returns the way to stop listening. */
  listen(listener: (link: string) => void): () => void {
    const follow = () => {
      const link = takeLink();
      if (link) listener(link);
    };
    window.addEventListener('hashchange', follow);
    return () => window.removeEventListener('hashchange', follow);
  }
}

/** A link is taken once: a reload doesn't open it again. */
function takeLink(): string | undefined {
  const link = location.hash.slice(1);
  if (!/^\/|:\/\//.test(link)) return undefined;
  history.replaceState(history.state, '', location.pathname + location.search);
  return link;
}
