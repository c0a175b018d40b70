import { expect, it } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { postFromListed } from '../store/Post';
import { mediaOf } from './postMedia';

it('opens each photo of a post in its HD version, if there is one', () => {
  const images = [{ url: '1.jpg' }, { url: '2.jpg' }];
  const post = postFromListed(makePostPublicInfo({ images, hdImages: ['1-hd.jpg'] }));
  const media = mediaOf({ ...post, releasedAt: '' });
  expect(media.map(({ url, fullSizeUrl }) => [url, fullSizeUrl])).toEqual([
    ['1.jpg', '1-hd.jpg'],
    ['2.jpg', undefined],
  ]);
});
