import { loadWebPage } from '@/device/webPage';
import { darkStyle } from './darkStyle';

/** What a framed page tells when the user taps a link, or a button that leads elsewhere. */
export interface LinkMessage {
  link: string;
}

/** A web page as the text of a frame. Its links lead nowhere by themselves: they are told to the app. */
export async function loadFramedPage(address: string, isDark: boolean): Promise<string> {
  const page = await loadWebPage(address);
  const script = page.createElement('script');
  script.textContent = `(${tellLinks})()`;
  page.head.append(script);
  if (isDark) {
    const style = page.createElement('style');
    style.textContent = darkStyle;
    page.head.append(style);
    page.body.classList.add('quon-dark-mode');
  }
  // As part of the page it would already count here, where the app's own rules forbid it.
  const base = page.createElement('base');
  base.href = address;
  return `<!doctype html>${base.outerHTML}${page.documentElement.outerHTML}`;
}

/** Runs in the frame, with nothing around it. */
function tellLinks(): void {
  const tell = (link: string) => parent.postMessage({ link: new URL(link, document.baseURI).href }, '*');
  document.addEventListener('click', (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href]');
    if (!link || event.defaultPrevented) return;
    event.preventDefault();
    const isHere = link.href.split('#')[0] === document.baseURI.split('#')[0] && link.hash;
    if (isHere) document.getElementById(decodeURIComponent(link.hash.slice(1)))?.scrollIntoView();
    else tell(link.href);
  });
  // The code of `onclick="location.href = …"` finds a name of the button before the frame's real location.
  const location = { assign: tell, replace: tell };
  Object.defineProperty(location, 'href', { get: () => document.baseURI, set: tell });
  Object.defineProperty(HTMLElement.prototype, 'location', { get: () => location, set: tell });
}
