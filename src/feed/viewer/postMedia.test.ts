/*
 * Checks that `mediaOf` pairs photos with their HD versions by index.
 */
import { expect, it } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { postFromListed } from '../store/Post';
import { mediaOf } from './postMedia';

it('a post’s photo opens in high resolution if the server provides an HD version', () => {
  const images = [{ url: '1.jpg' }, { url: '2.jpg' }];
  // There are two photos but one HD version, so the second has no `fullSizeUrl`.
  const post = postFromListed(makePostPublicInfo({ images, hdImages: ['1-hd.jpg'] }));
  expect(mediaOf(post)).toMatchObject([
    { url: '1.jpg', fullSizeUrl: '1-hd.jpg' },
    { url: '2.jpg', fullSizeUrl: undefined },
  ]);
});
