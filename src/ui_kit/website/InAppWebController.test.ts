import { expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { InAppWebController } from './InAppWebController';
import { isOutsideLink, isTrusted } from './links';

const terms = 'https://www.quon.test/terms/user.html';
const open = vi.fn();
const services = { settings: { isDark: false }, links: { open } as unknown } as Services;
const load = async (url: string) => {
  if (url.includes('broken')) throw new Error('HTTP 500');
  return `<p>${url}</p>`;
};
const openPage = (url: string, leave = () => {}, loadPage: typeof load = load) =>
  new InAppWebController(services, url, leave, loadPage);

it.each([
  ['https://quon.test/', true],
  ['http://help.quon.test/a', true],
  ['https://notquon.test/', false],
  ['https://quon.test.example.org/', false],
  ['https://example.org/?u=www.quon.test', false],
  ['https://www.quon.test@example.org/', false],
  ['javascript:alert("quon.test")', false],
  ['www.quon.test', false],
  ['https://cdn.quon.test/member/terms.html', false],
  ['https://quon-im.OSS.quon.test/terms.jpg', false],
  ['https://media.quon.test/terms.html', false],
])('trusts %s: %s', (url, trusted) => expect(isTrusted(url)).toBe(trusted));

it.each([
  ['weixin://dl/chat', true],
  ['https://apps.apple.com/app/id1', true],
  ['https://www.quon.test/download/quon', true],
  ['https://www.quon.test/quon.apk', true],
  [terms, false],
  ['https://example.org/download/?typed=secret', false],
  ['https://example.org/?typed=secret&apps.apple.com', false],
])('opens %s outside: %s', (url, outside) => expect(isOutsideLink(url)).toBe(outside));

it('follows links within the site, shows the address of others, and finds the way back', async () => {
  const web = openPage(terms);
  await web.ready();
  await web.follow('https://www.quon.test/terms/post.html');
  await web.follow('https://example.org/');
  await web.follow('https://www.quon.test/broken');
  expect(web.visits).toMatchObject([
    { url: terms, html: `<p>${terms}</p>`, failed: false },
    { html: '<p>https://www.quon.test/terms/post.html</p>' },
    { url: 'https://example.org/', failed: true },
    { url: 'https://www.quon.test/broken', failed: true },
  ]);
  for (let step = 0; step < 3; step++) web.back();
  expect(web.visits).toHaveLength(1);
  expect(web.canGoBack).toBe(false);
});

it('tries a page again that the line has lost', async () => {
  const isOnline = vi.fn(() => false);
  const web = openPage(terms, undefined, async () => {
    if (!isOnline()) throw new TypeError('Failed to fetch');
    return 'terms';
  });
  await web.ready();
  expect(web.visits).toMatchObject([{ failed: false, isLost: true }]);
  isOnline.mockReturnValue(true);
  const again = web.visit(terms);
  expect(web.visits).toMatchObject([{ isLost: false }]);
  await again;
  expect(web.visits).toMatchObject([{ html: 'terms', failed: false, isLost: false }]);

  // What a link back to it doesn't find again still stands there for the way back.
  await web.follow('https://www.quon.test/terms/post.html');
  isOnline.mockReturnValue(false);
  await web.follow(terms);
  expect(web.visits).toMatchObject([{ html: 'terms', isLost: false }, { isLost: false }, { isLost: true }]);
});

it('leaves for a link into the app', async () => {
  const leave = vi.fn();
  void openPage(terms, leave).follow('quonapp://user?id=5');
  expect(open).toHaveBeenCalledWith('quonapp://user?id=5');
  expect(leave).toHaveBeenCalled();
});
