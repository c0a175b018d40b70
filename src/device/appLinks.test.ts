/*
 * Runs AppLinkSource against stubbed globals. An EventTarget takes the place of the window and a
 * plain object that of the location, so each test sets a hash and then checks which links reach
 * the listener.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AppLinkSource } from './appLinks';

describe('AppLinkSource', () => {
  let location: { hash: string; pathname: string; search: string };
  let page: EventTarget;
  const link = 'quonapp://post?id=12';

  beforeEach(() => {
    page = new EventTarget();
    location = { hash: '', pathname: '/', search: '' };
    vi.stubGlobal('window', page);
    vi.stubGlobal('location', location);
    // The source passes a URL without a hash to remove the link. This stub ignores its arguments
    // and clears the hash directly.
    vi.stubGlobal('history', { replaceState: () => Object.assign(location, { hash: '' }) });
  });
  afterEach(() => void vi.unstubAllGlobals());

  function openLink(): void {
    location.hash = `#${link}`;
    // Assigning to a plain object fires no event, so the test has to dispatch it.
    page.dispatchEvent(new Event('hashchange'));
  }

  it('delivers a link that arrives while the app is running, and clears the URL’s hash', () => {
    const onLink = vi.fn();
    new AppLinkSource().listen(onLink);
    openLink();
    expect(onLink.mock.calls).toEqual([[link]]);
    expect(location.hash).toBe('');
  });

  it('delivers a link that arrives before the app listens for links', () => {
    const source = new AppLinkSource();
    openLink();
    const onLink = vi.fn();
    source.listen(onLink);
    expect(onLink.mock.calls).toEqual([[link]]);
  });

  it('delivers the link that opened the app', () => {
    location.hash = `#${link}`;
    const onLink = vi.fn();
    new AppLinkSource().listen(onLink);
    expect(onLink.mock.calls).toEqual([[link]]);
  });
});
