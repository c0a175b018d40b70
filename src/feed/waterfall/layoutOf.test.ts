/*
 * Takes one post through a series of changes and records the layout height after each
 * recomputation. The steps build on each other, so their order determines the expected list.
 */
import { autorun } from 'mobx';
import { expect, it } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { mediaHosts } from '@/app/addresses';
import { People } from '@/people/People';
import { PostStore } from '../store/PostStore';
import { layoutOf } from './layoutOf';

it('follows what changes the height of a tile, and nothing else', async () => {
  const posts = new PostStore(new People({ userId: 7 }));
  const author = { userId: 3 };
  const pictureAt = (host: string) => [{ url: `${host}/a.jpg`, width: 300, height: 200 }];
  const post = { postId: 10, author, content: '早', images: pictureAt(mediaHosts.underReview) };
  const arrives = (changes = {}) =>
    posts.load(Promise.resolve({ list: [makePostPublicInfo({ ...post, ...changes })] }));
  await arrives();

  const heights: number[] = [];
  const layout = layoutOf({ items: [10] }, posts);
  const stop = autorun(() => heights.push(layout.get().height));
  posts.change(10, { like: true });
  await arrives({ likeCount: 5 });
  // Its words stand for a picture that nobody has approved.
  expect(heights).toEqual([277]);

  const images = pictureAt('https://media.example');
  await arrives({ images });
  posts.people.patch({ userId: 3, isFollowing: true });
  // `post` itself still holds the picture under review, so `images` is passed again to keep the
  // approved one.
  await arrives({ images, isFollowing: true, visible: PostVisible.PRIVATE });
  // The text tile, the approved picture, the picture with the label of a followed author (184 + 17
  // = 201), and nothing for the private post.
  expect(heights).toEqual([277, 184, 201, 0]);
  stop();
});
