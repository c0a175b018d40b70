/*
 * Tests which posts the list of a place leaves out: those of blocked users, those the user may no
 * longer see, and private ones. The list filters whenever it is read, so a change in the people or
 * post store shows up without fetching the list again.
 */
import { expect, it } from 'vitest';
import { Post, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { makeCheckInList } from './makeCheckInList';

it('the page of a place hides the posts of blocked users', async () => {
  // Gives post 11 by user 1 and post 12 by user 2.
  const posts = [1, 2].map((userId) => ({ postId: userId + 10, author: { userId } }));
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) => router.service(Post, { getListByClubId: () => ({ posts, cursor: 0 }) }),
  });
  const checkIns = makeCheckInList(services, 7);
  await checkIns.refresh();
  // Blocks the author after the list has loaded; 11 has to vanish without another refresh.
  peopleOf(services).patch({ userId: 1, isBlocking: true });
  expect(checkIns.items.map(({ postId }) => postId)).toEqual([12]);
});

it('the page of a place hides cached posts that the user is no longer allowed to see', async () => {
  const author = { userId: 1 };
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID(), '0_withheld_posts': '[[12,"postHidden"]]' },
    replies: {
      club_post_list_7: {
        posts: [
          { postId: 11, author },
          { postId: 12, author },
        ],
      },
    },
  });
  const checkIns = makeCheckInList(services, 7);
  // Fills the list from the cached reply, which still contains 12.
  await checkIns.restore();
  expect(checkIns.items.map(({ postId }) => postId)).toEqual([11]);
});

it('the page of a place hides a private post until the post is public again', async () => {
  const post = { postId: 11, author: { userId: 1 }, content: '早' };
  let visible = PostVisible.PUBLIC;
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) =>
      router.service(Post, {
        getListByClubId: () => ({ posts: [post], cursor: 0 }),
        // Reads `visible` at the time of the request.
        getDetail: () => ({ sourceId: 11, author: post.author, visible }),
      }),
  });
  const checkIns = makeCheckInList(services, 7);
  const shownIds = () => checkIns.items.map(({ postId }) => postId);
  await checkIns.refresh();
  expect(shownIds()).toEqual([11]);

  visible = PostVisible.PRIVATE;
  // The list reply says nothing about visibility, so the store learns of the change from the
  // detail.
  await postStoreOf(services).loadDetail(11);
  expect(shownIds()).toEqual([]);

  visible = PostVisible.PUBLIC;
  await checkIns.refresh();
  // The refresh only starts loading the detail of a hidden post and doesn't wait for it, hence the
  // polling.
  await expect.poll(shownIds).toEqual([11]);
});
