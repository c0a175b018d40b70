/*
 * Checks both ways in which a post leaves the list of liked posts: its detail reveals that it was
 * deleted, or its like is removed in the store. The list is loaded once and then only the store
 * changes, so each removal comes from the controller's filter.
 */
import { expect, it } from 'vitest';
import { Post, PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { startTestApp } from '@/test/startTestApp';
import { LikedPostsController } from './LikedPostsController';

it('a post disappears from the list of liked posts when the post is deleted or unliked', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Post, {
        // Every post counts as deleted once its detail is loaded, so the test must load only the
        // one that should disappear.
        getDetail: ({ postId }) => ({ sourceId: postId, status: PostStatus.RECYCLED_BY_AUTHOR }),
        getListByLike: () => ({ list: [1, 2, 3].map((id) => ({ postId: id, sourceId: id, like: true })) }),
      });
    },
  });
  const { list } = new LikedPostsController(services);
  await list.start();
  expect(list.items).toEqual([1, 2, 3]);

  const posts = postStoreOf(services);
  const learnThatPostIsDeleted = (postId: number) => posts.loadDetail(postId);
  await learnThatPostIsDeleted(2);
  expect(list.items).toEqual([1, 3]);
  posts.patch(3, { like: false });
  expect(list.items).toEqual([1]);
});
