import { autorun } from 'mobx';
import { expect, it } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { mediaHosts } from '@/app/addresses';
import { People } from '@/people/People';
import { PostStore } from '../store/PostStore';
import { computedLayout } from './computedLayout';

it('the layout is recomputed when the height of a tile changes, but not for a like', async () => {
  const posts = new PostStore(new People({ userId: 7 }));
  const author = { userId: 3 };
  const pictureAt = (host: string) => [{ url: `${host}/a.jpg`, width: 300, height: 200 }];
  const post = { postId: 10, author, content: '早', images: pictureAt(mediaHosts.underReview) };
  const receivePost = (changes = {}) =>
    posts.load(Promise.resolve({ list: [makePostPublicInfo({ ...post, ...changes })] }));
  await receivePost();

  const heights: number[] = [];
  const layout = computedLayout({ items: [10] }, posts);
  const stop = autorun(() => heights.push(layout.get().height));
  posts.patch(10, { like: true });
  await receivePost({ likeCount: 5 });
  // The tile shows the post's text, because its picture is still under review.
  expect(heights).toEqual([277]);

  const images = pictureAt('https://media.example');
  await receivePost({ images });
  posts.people.patch({ userId: 3, isFollowing: true });
  await receivePost({ images, isFollowing: true, visible: PostVisible.PRIVATE });
  expect(heights).toEqual([277, 184, 201, 0]);
  stop();
});
