import { expect, it, vi } from 'vitest';
import { AppLinkSource } from './appLinks';

it('AppLinkSource delivers a link that arrives during the start, and removes it from the address', () => {
  const page = new EventTarget();
  const location = { hash: '', pathname: '/', search: '' };
  vi.stubGlobal('window', page);
  vi.stubGlobal('location', location);
  vi.stubGlobal('history', { replaceState: () => Object.assign(location, { hash: '' }) });
  const follow = (link: string) => {
    location.hash = `#${link}`;
    page.dispatchEvent(new Event('hashchange'));
  };
  const source = new AppLinkSource();
  follow('quonapp://post?id=12');
  expect(location.hash).toBe('');
  const opened: string[] = [];
  source.listen((link) => opened.push(link));
  follow('quonapp://club?id=3');
  expect(opened).toEqual(['quonapp://post?id=12', 'quonapp://club?id=3']);
});
