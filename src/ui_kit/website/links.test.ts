/*
 * Checks both link rules against tables of addresses, with the expected result first to match the
 * order of `%s` in the titles.
 */
import { describe, expect, it } from 'vitest';
import { isOutsideLink, isTrusted } from './links';

describe('isTrusted', () => {
  // Only the parsed host counts, on whole labels: `.notquon.test` doesn't end with `.quon.test`,
  // and text before `@` is user info. Parsing also lowercases the host, so `OSS` can't evade the
  // upload domains.
  it.each([
    [true, 'https://quon.test/'],
    [true, 'http://help.quon.test/a'],
    [false, 'https://notquon.test/'],
    [false, 'https://quon.test.example.org/'],
    [false, 'https://example.org/?u=www.quon.test'],
    [false, 'https://www.quon.test@example.org/'],
    [false, 'javascript:alert("quon.test")'],
    [false, 'www.quon.test'],
    [false, 'https://cdn.quon.test/member/terms.html'],
    [false, 'https://quon-im.OSS.quon.test/terms.jpg'],
    [false, 'https://media.quon.test/terms.html'],
  ])('returns %s for %s', (expected, url) => {
    expect(isTrusted(url)).toBe(expected);
  });
});

describe('isOutsideLink', () => {
  // A download path counts only on a trusted host, and a store's name only as the host, not in the
  // query.
  it.each([
    [true, 'weixin://dl/chat'],
    [true, 'https://apps.apple.com/app/id1'],
    [true, 'https://www.quon.test/download/quon'],
    [true, 'https://www.quon.test/quon.apk'],
    [false, 'https://www.quon.test/terms/user.html'],
    [false, 'https://example.org/download/?typed=secret'],
    [false, 'https://example.org/?typed=secret&apps.apple.com'],
  ])('returns %s for %s', (expected, url) => {
    expect(isOutsideLink(url)).toBe(expected);
  });
});
