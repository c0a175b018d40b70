import { loadWebPage } from '@/device/webPage';
import { darkStyle } from './darkStyle';

/** What a framed page tells when the user taps a link, or a button that leads elsewhere. */
export interface LinkMessage {
  link: string;
}

/**
 * Where scripts of a page lead elsewhere. Their real location can't be replaced, and would take the page out of its
 * frame. A location of their own, as routers keep, is never written this way.
 */
const LEADS_AWAY =
  /(?<![\w$.])(?:(?:window|self|document)\.)?location(?=\.(?:assign|replace)\(|\.href\s*=[^=])|(?<![\w$.])(?:window|self|document)\.location(?=\s*=[^=])/g;

const leadToApp = (code: string) => code.replace(LEADS_AWAY, 'appLocation');

/** A web page as the text of a frame. What it leads to it only tells the app. */
export async function loadFramedPage(address: string, isDark: boolean): Promise<string> {
  const page = await loadWebPage(address, leadToApp);
  const script = page.createElement('script');
  script.textContent = `(${tellLinks})()`;
  page.head.prepend(script);
  if (isDark) {
    const style = page.createElement('style');
    style.textContent = darkStyle;
    page.head.append(style);
    page.body.classList.add('quon-dark-mode');
  }
  // As part of the page it would already count here, where the app's own rules forbid it.
  const base = page.createElement('base');
  base.href = address;
  return `<!doctype html>${base.outerHTML}${leadToApp(page.documentElement.outerHTML)}`;
}

/** Runs in the frame, with nothing around it. */
function tellLinks(): void {
  const lead = (link: string) => {
    const { href, hash } = new URL(link, document.baseURI);
    const isHere = href.includes('#') && href.split('#')[0] === document.baseURI.split('#')[0];
    if (!isHere) parent.postMessage({ link: href }, '*');
    else if (hash) document.getElementById(decodeURIComponent(hash.slice(1)))?.scrollIntoView();
    else scrollTo(0, 0);
  };
  document.addEventListener('click', (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href]');
    // Such a link is a button that leads nowhere.
    if (!link || event.defaultPrevented || link.protocol === 'javascript:') return;
    event.preventDefault();
    lead(link.href);
  });
  const location = { assign: lead, replace: lead };
  Object.defineProperty(location, 'href', { get: () => document.baseURI, set: lead });
  const found = { get: () => location, set: lead };
  Object.defineProperty(window, 'appLocation', found);
  Object.defineProperty(window, 'open', { value: lead });
  // The code of `onclick="location = …"` finds a name of the button before any other.
  Object.defineProperty(HTMLElement.prototype, 'location', found);
}
