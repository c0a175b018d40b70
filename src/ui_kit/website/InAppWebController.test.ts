import { expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { InAppWebController } from './InAppWebController';
import { isOutsideLink, isTrusted } from './links';

const termsUrl = 'https://www.quon.test/terms/user.html';
const openAppLink = vi.fn();
const services = { settings: { isDark: false }, links: { open: openAppLink } as unknown } as Services;
const loadPage = async (url: string) => {
  if (url.includes('broken')) throw new Error('HTTP 500');
  return `<p>${url}</p>`;
};
const openWeb = (url: string, { closePage = () => {}, load = loadPage } = {}) =>
  new InAppWebController(services, url, closePage, load);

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
])('isTrusted(%s) is %s', (url, expected) => expect(isTrusted(url)).toBe(expected));

it.each([
  ['weixin://dl/chat', true],
  ['https://apps.apple.com/app/id1', true],
  ['https://www.quon.test/download/quon', true],
  ['https://www.quon.test/quon.apk', true],
  [termsUrl, false],
  ['https://example.org/download/?typed=secret', false],
  ['https://example.org/?typed=secret&apps.apple.com', false],
])('isOutsideLink(%s) is %s', (url, expected) => expect(isOutsideLink(url)).toBe(expected));

it('InAppWebController loads links to trusted sites, blocks all others, and goes back page by page', async () => {
  const web = openWeb(termsUrl);
  await web.ready();
  await web.openLink('https://www.quon.test/terms/post.html');
  await web.openLink('https://example.org/');
  await web.openLink('https://www.quon.test/broken');
  expect(web.visits).toMatchObject([
    { url: termsUrl, html: `<p>${termsUrl}</p>`, status: 'loaded' },
    { html: '<p>https://www.quon.test/terms/post.html</p>', status: 'loaded' },
    { url: 'https://example.org/', status: 'blocked' },
    { url: 'https://www.quon.test/broken', status: 'blocked' },
  ]);
  for (let step = 0; step < 3; step++) web.back();
  expect(web.visits).toHaveLength(1);
  expect(web.canGoBack).toBe(false);
});

it('InAppWebController can retry a page that failed to load while the phone was offline', async () => {
  const isOnline = vi.fn(() => false);
  const load = async () => {
    if (!isOnline()) throw new TypeError('Failed to fetch');
    return 'terms';
  };
  const web = openWeb(termsUrl, { load });
  await web.ready();
  expect(web.visits).toMatchObject([{ status: 'offline' }]);
  isOnline.mockReturnValue(true);
  const retry = web.loadVisit(web.visits[0]!);
  expect(web.visits).toMatchObject([{ status: 'loading' }]);
  await retry;
  expect(web.visits).toMatchObject([{ html: 'terms', status: 'loaded' }]);

  // A second visit of the same page doesn't change the first one.
  await web.openLink('https://www.quon.test/terms/post.html');
  isOnline.mockReturnValue(false);
  await web.openLink(termsUrl);
  expect(web.visits).toMatchObject([
    { html: 'terms', status: 'loaded' },
    { status: 'loaded' },
    { status: 'offline' },
  ]);
});

it('InAppWebController closes its page and opens links into the app there', async () => {
  const closePage = vi.fn();
  void openWeb(termsUrl, { closePage }).openLink('quonapp://user?id=5');
  expect(openAppLink).toHaveBeenCalledWith('quonapp://user?id=5');
  expect(closePage).toHaveBeenCalled();
});
