import { expect, it, vi } from 'vitest';
import { AppLinkSource } from './appLinks';

it('AppLinkSource delivers links, even one that arrives before the app listens, and removes them from the URL', () => {
  const page = new EventTarget();
  const location = { hash: '', pathname: '/', search: '' };
  vi.stubGlobal('window', page);
  vi.stubGlobal('location', location);
  vi.stubGlobal('history', { replaceState: () => Object.assign(location, { hash: '' }) });
  const openLink = (link: string) => {
    location.hash = `#${link}`;
    page.dispatchEvent(new Event('hashchange'));
  };
  const source = new AppLinkSource();
  openLink('quonapp://post?id=12');
  expect(location.hash).toBe('');
  const opened: string[] = [];
  source.listen((link) => opened.push(link));
  openLink('quonapp://club?id=3');
  expect(opened).toEqual(['quonapp://post?id=12', 'quonapp://club?id=3']);
});
