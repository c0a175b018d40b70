/*
 * Drives the controller with a fake loader and checks the list of visits it leaves behind. The
 * helper awaits the first load, so that each test starts with a settled first page, whether that
 * load succeeded or failed. Tests then change what the loader does next, and follow links, go back
 * or retry to see which visit gets which status.
 */
import { describe, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';

import { InAppWebController } from './InAppWebController';

const termsUrl = 'https://www.quon.test/terms/user.html';
const postRulesUrl = 'https://www.quon.test/terms/post.html';

const contentOf = (url: string) => `<p>${url}</p>`;

/**
 * The default loader puts the requested URL into the HTML, so a test can tell which page ended up
 * in which visit. A test that passes its own `load` decides how the very first page loads, too.
 */
async function openWeb({ load = vi.fn(async (url: string) => contentOf(url)) } = {}) {
  const closePage = vi.fn();
  const openAppLink = vi.fn();
  const services = { settings: { isDark: false }, links: { open: openAppLink } };
  const web = new InAppWebController(services, termsUrl, closePage, load);
  await web.ready();
  return { web, load, closePage, openAppLink };
}

describe('InAppWebController', () => {
  it('opens a link to a trusted site, and remembers the previous page', async () => {
    const { web } = await openWeb();
    await web.openLink(postRulesUrl);
    expect(web.visits).toMatchObject([
      { url: termsUrl, html: contentOf(termsUrl), status: 'loaded' },
      { url: postRulesUrl, html: contentOf(postRulesUrl), status: 'loaded' },
    ]);
  });

  it('blocks a link to an untrusted site without loading the page', async () => {
    const load = vi.fn(async () => 'a page');
    const { web } = await openWeb({ load });
    // Opening the first page has already called `load`. This forgets that call but keeps the
    // implementation, so the last assertion counts only calls made for the link.
    load.mockClear();
    await web.openLink('https://example.org/');
    expect(web.visits[1]).toMatchObject({ url: 'https://example.org/', status: 'blocked' });
    expect(load).not.toHaveBeenCalled();
  });

  it('offers to open a page in a browser if the server answers with an error', async () => {
    // `loadVisit` catches the rejection and turns it into a status, so `ready` still resolves and
    // `openWeb` doesn't throw.
    const { web } = await openWeb({ load: vi.fn(() => Promise.reject(new Error('HTTP 500'))) });
    expect(web.visits).toMatchObject([{ status: 'blocked' }]);
  });

  it('returns to the previous page each time the user goes back', async () => {
    const { web } = await openWeb();
    await web.openLink(postRulesUrl);
    // A blocked page takes a place in the history as well, so there are three visits here and two
    // steps back.
    await web.openLink('https://example.org/');
    web.back();
    expect(web.visits).toMatchObject([{ url: termsUrl }, { url: postRulesUrl }]);
    expect(web.canGoBack).toBe(true);
    web.back();
    expect(web.visits).toMatchObject([{ url: termsUrl }]);
    expect(web.canGoBack).toBe(false);
  });

  it('shows a reopened page even if its first, abandoned load fails later', async () => {
    const { web, load } = await openWeb();
    const abandoned = createDeferred<string>();
    // Applies to the next call only: the first opening gets the pending promise, and the second
    // one falls back to the default loader.
    load.mockReturnValueOnce(abandoned.promise);
    // Not awaited here, because it can't settle before `abandoned` is rejected below.
    const firstLoad = web.openLink(postRulesUrl);
    web.back();
    // Opening the URL again creates a new visit object. The late failure is written to the old
    // object, which `back` has removed from the list.
    await web.openLink(postRulesUrl);
    abandoned.reject(new TypeError('Failed to fetch'));
    await firstLoad;
    expect(web.visits[1]).toMatchObject({ url: postRulesUrl, status: 'loaded' });
  });

  it('opens an app link in the app, and closes the web page', async () => {
    const { web, closePage, openAppLink } = await openWeb();
    await web.openLink('quonapp://user?id=5');
    expect(openAppLink).toHaveBeenCalledExactlyOnceWith('quonapp://user?id=5');
    expect(closePage).toHaveBeenCalledOnce();
  });
});

describe('InAppWebController while the phone is offline', () => {
  const failToFetch = () => Promise.reject(new TypeError('Failed to fetch'));

  it('offers to retry a page that failed to load', async () => {
    const load = vi.fn(async () => 'terms').mockImplementationOnce(failToFetch);
    const { web } = await openWeb({ load });
    expect(web.visits).toMatchObject([{ status: 'offline' }]);
    // Not awaited yet: `loadVisit` sets the status before its first await, so `loading` can be
    // seen as soon as the call returns.
    const retry = web.loadVisit(web.visits[0]!);
    expect(web.visits).toMatchObject([{ status: 'loading' }]);
    await retry;
    expect(web.visits).toMatchObject([{ html: 'terms', status: 'loaded' }]);
  });

  it('keeps loaded pages in the history when a link fails to load', async () => {
    const load = vi.fn(async () => 'a page');
    const { web } = await openWeb({ load });
    await web.openLink(postRulesUrl);
    load.mockImplementationOnce(failToFetch);
    // The same URL may appear twice in the history. Only a link to the current page is ignored,
    // and that is `postRulesUrl` here.
    await web.openLink(termsUrl);
    expect(web.visits).toMatchObject([
      { url: termsUrl, html: 'a page', status: 'loaded' },
      { url: postRulesUrl, status: 'loaded' },
      { url: termsUrl, status: 'offline' },
    ]);
  });
});
