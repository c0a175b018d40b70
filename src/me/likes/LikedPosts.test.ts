/*
 * Checks that a liked post leaves the list through changes in the post store alone, without a
 * reload. The fake server keeps returning all three posts as liked, so only the filter of
 * `LikedPosts` can remove one.
 */
import { expect, it } from 'vitest';
import { Post, PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { startTestApp } from '@/start/startTestApp';
import { LikedPosts } from './LikedPosts';

it('what is no longer liked leaves, and what turned out to be deleted when it was opened', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Post, {
        getDetail: () => ({ sourceId: 2, status: PostStatus.RECYCLED_BY_AUTHOR }),
        getListByLike: () => ({ list: [1, 2, 3].map((id) => ({ postId: id, sourceId: id, like: true })) }),
      });
    },
  });
  const { list } = new LikedPosts(services);
  await list.start();
  expect(list.items).toEqual([1, 2, 3]);
  const posts = postStoreOf(services);
  await posts.loadDetail(2);
  // Changes only the local store. Post 2 has gone because its detail came back as deleted, so just
  // 1 remains.
  posts.patch(3, { like: false });
  expect(list.items).toEqual([1]);
});
