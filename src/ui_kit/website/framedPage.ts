import { loadWebPage } from '@/device/webPage';
import { darkStyle } from './darkStyle';

/** The message that a page in the frame sends when the user taps a link or a script navigates. */
export interface LinkMessage {
  link: string;
}

/**
 * Matches `location` where a script navigates, as in `location.href = …`. Browsers don't allow replacing
 * `window.location`, so the script is rewritten to use `appLocation`.
 *
 * The pattern is narrow, because other code, such as a routing library, may have a variable with the same
 * name.
 */
const NAVIGATION =
  /(?<![\w$.])(?:(?:window|self|document)\.)?location(?=\.(?:assign|replace)\(|\.href\s*=[^=])|(?<![\w$.])(?:window|self|document)\.location(?=\s*=[^=])/g;

const redirectNavigation = (code: string) => code.replace(NAVIGATION, 'appLocation');

/** Loads a web page for the sandboxed frame. Links send a `LinkMessage` to the app instead of navigating. */
export async function loadFramedPage(url: string, isDark: boolean): Promise<string> {
  const page = await loadWebPage(url, redirectNavigation);
  const script = page.createElement('script');
  script.textContent = `(${interceptLinks})()`;
  page.head.prepend(script);
  if (isDark) {
    const style = page.createElement('style');
    style.textContent = darkStyle;
    page.head.append(style);
    page.body.classList.add('quon-dark-mode');
  }
  // The app's content security policy would block a `base` element that is appended to the parsed document.
  const base = page.createElement('base');
  base.href = url;
  return `<!doctype html>${base.outerHTML}${redirectNavigation(page.documentElement.outerHTML)}`;
}

/**
 * Runs inside the frame. Only this function's source is copied into the frame, so the function can't use
 * anything else from this file.
 */
function interceptLinks(): void {
  const withoutHash = (url: string) => url.split('#')[0];
  const openLink = (link: string) => {
    const { href, hash } = new URL(link, document.baseURI);
    const isOnThisPage = href.includes('#') && withoutHash(href) === withoutHash(document.baseURI);
    if (!isOnThisPage) parent.postMessage({ link: href }, '*');
    else if (hash) document.getElementById(decodeURIComponent(hash.slice(1)))?.scrollIntoView();
    else scrollTo(0, 0);
  };
  document.addEventListener('click', (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href]');
    const isScript = link?.protocol === 'javascript:';
    if (!link || event.defaultPrevented || isScript) return;
    event.preventDefault();
    openLink(link.href);
  });
  const location = { assign: openLink, replace: openLink };
  Object.defineProperty(location, 'href', { get: () => document.baseURI, set: openLink });
  const property = { get: () => location, set: openLink };
  Object.defineProperty(window, 'appLocation', property);
  Object.defineProperty(window, 'open', { value: openLink });
  // An inline handler such as `onclick="location = …"` looks for `location` on the clicked element first, so
  // define the property there as well.
  Object.defineProperty(HTMLElement.prototype, 'location', property);
}
