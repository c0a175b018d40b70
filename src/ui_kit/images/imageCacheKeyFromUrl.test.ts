import { expect, it } from 'vitest';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';

const avatar = 'https://cdn.quon.test/ui/2024-05/12_1700_7.jpg';

it.each([
  ['another signature', `${avatar}?x-oss-expires=1&x-oss-signature=a`, true],
  ['the same picture before its approval', avatar.replace('cdn', 'oss'), true],
  ['another size', `${avatar}?x-oss-process=image/resize,w_750`, false],
  ['a file of the same name in another folder', avatar.replace('2024-05', '2024-06'), false],
  [
    'one that is called like the folders',
    avatar.replaceAll('/', '_').replace('https:__cdn.quon.test_', 'https://cdn.quon.test/'),
    false,
  ],
  ['one that came in a chat', avatar.replace('cdn', 'media'), false],
  ['one that came in a chat in capitals', avatar.replace('cdn', 'MEDIA'), false],
])('an avatar and %s', (_, address, isSame) =>
  expect(imageCacheKeyFromUrl(address) === imageCacheKeyFromUrl(avatar)).toBe(isSame),
);

it.each(['https://oss.quon.test/', ''])('%j names no picture', (address) =>
  expect(imageCacheKeyFromUrl(address)).toBeUndefined(),
);
