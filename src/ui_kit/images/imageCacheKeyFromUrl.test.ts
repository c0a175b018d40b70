import { expect, it } from 'vitest';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';

it.each([
  ['https://oss.quon.test/ui/2024-05/12_1700_7.jpg?Expires=1&Signature=a', '12_1700_7.jpg'],
  [
    'https://oss.quon.test/ui/12_7.jpg?x-oss-process=image/resize,w_750&Signature=b',
    '12_7.jpg_x-oss-process=image_resize,w_750',
  ],
  ['not/an address', 'not_an address'],
  ['https://oss.quon.test/', undefined],
  ['', undefined],
])('keeps %s as %s', (address, key) => expect(imageCacheKeyFromUrl(address)).toBe(key));
