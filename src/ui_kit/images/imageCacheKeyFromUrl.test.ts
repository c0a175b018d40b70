import { expect, it } from 'vitest';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';

const avatar = 'https://cdn.quon.test/ui/2024-05/12_1700_7.jpg';

it.each([
  ['with another signature', `${avatar}?x-oss-expires=1&x-oss-signature=a`],
  ['before its approval', avatar.replace('cdn', 'oss')],
])('imageCacheKeyFromUrl returns the same key for an image %s', (_, address) =>
  expect(imageCacheKeyFromUrl(address)).toBe(imageCacheKeyFromUrl(avatar)),
);

it.each([
  ['another size', `${avatar}?x-oss-process=image/resize,w_750`],
  ['a file of the same name in another folder', avatar.replace('2024-05', '2024-06')],
  [
    'a file whose name looks like the folders',
    avatar.replaceAll('/', '_').replace('https:__cdn.quon.test_', 'https://cdn.quon.test/'),
  ],
  ['a file of the same name from a chat', avatar.replace('cdn', 'media')],
  ['a file from a chat with the host in capitals', avatar.replace('cdn', 'MEDIA')],
])('imageCacheKeyFromUrl returns another key for %s', (_, address) =>
  expect(imageCacheKeyFromUrl(address)).not.toBe(imageCacheKeyFromUrl(avatar)),
);

it.each(['https://oss.quon.test/', ''])('imageCacheKeyFromUrl(%j) is undefined', (address) =>
  expect(imageCacheKeyFromUrl(address)).toBeUndefined(),
);
