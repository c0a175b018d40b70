/*
 * Compares cache keys with that of one avatar, "/ui/2024-05/12_1700_7.jpg", to pin down which
 * parts of a URL count.
 */
import { describe, expect, it } from 'vitest';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';

const avatar = 'https://cdn.quon.test/ui/2024-05/12_1700_7.jpg';

describe('imageCacheKeyFromUrl', () => {
  it.each([
    ['with another signature', `${avatar}?x-oss-expires=1&x-oss-signature=a`],
    ['before its approval', 'https://oss.quon.test/ui/2024-05/12_1700_7.jpg'],
  ])('returns the same key for an image %s', (_, url) => {
    expect(imageCacheKeyFromUrl(url)).toBe(imageCacheKeyFromUrl(avatar));
  });

  // The size is appended, as in "12_1700_7.jpg?image/resize,w_750", and folders keep their
  // slashes, so neither case collides. Chat files get the prefix "chat". The host in capitals gets
  // it too, because `URL` lowercases hosts before the comparison.
  it.each([
    ['another size', `${avatar}?x-oss-process=image/resize,w_750`],
    ['a file of the same name in another folder', 'https://cdn.quon.test/ui/2024-06/12_1700_7.jpg'],
    ['a file whose name looks like the folders', 'https://cdn.quon.test/ui_2024-05_12_1700_7.jpg'],
    ['a file with the same path from a chat', 'https://media.quon.test/ui/2024-05/12_1700_7.jpg'],
    ['a file from a chat with the host in capitals', 'https://MEDIA.quon.test/ui/2024-05/12_1700_7.jpg'],
  ])('returns another key for %s', (_, url) => {
    expect(imageCacheKeyFromUrl(url)).not.toBe(imageCacheKeyFromUrl(avatar));
  });

  // The first URL parses, but its path ends with a slash. The empty one doesn't parse and becomes
  // undefined.
  it.each([
    ['a URL without a file', 'https://oss.quon.test/'],
    ['an empty URL', ''],
  ])('returns no key for %s', (_, url) => {
    expect(imageCacheKeyFromUrl(url)).toBeUndefined();
  });
});
