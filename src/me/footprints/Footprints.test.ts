/*
 * Checks that the lists of visited people and opened posts follow changes to people and posts, on
 * the screen and in the phone's storage. Each test starts an app for user 7, whose id is also the
 * prefix of storage keys such as `7_history_user`. Where a change arrives in the background, the
 * tests poll instead of checking once.
 */
import { expect, it } from 'vitest';
import { Post, PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { openController } from '@/app/navigation/testPage';
import { addFootprint, readFootprints } from '@/app/stores/footprints';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { MeVisitors } from '../visitors/MeVisitors';
import { Footprints } from './Footprints';

it('know after a new start whom the user blocks, and forget him, but nobody who is shut out for a while', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 }, '7_history_user': [{ user_id: 3 }, { user_id: 4 }, { user_id: 5 }] },
    backEnd: (router) => router.service(Blacklist, { getList: () => ({ list: [{ userId: 3 }] }) }),
  });
  // User 4 is unavailable but not blocked, so the two checks below differ: 4 is missing from the
  // shown list but stays in storage, while 3 disappears from both.
  peopleOf(services).merge({ userId: 4, isUnavailable: true });
  const footprints = new Footprints(services, new AbortController().signal);
  await footprints.ready();
  await expect.poll(() => footprints.users?.map(({ user_id }) => user_id)).toEqual([5]);
  await expect.poll(() => readFootprints(services, 'user')).toMatchObject([{ user_id: 4 }, { user_id: 5 }]);
  // With the last of them the list is empty, and says so.
  peopleOf(services).patch({ userId: 5, isBlocking: true });
  // This check doesn't poll, because the list must reflect the changed person as soon as it is
  // read.
  expect(footprints.users).toEqual([]);
});

it('lose a post that its author deletes, also for the next start', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 }, '7_history_post': [{ post_id: 1 }, { post_id: 2 }] },
    backEnd: (router) => {
      // The server reports post 2 as deleted, but the app learns this only when `loadDetail` asks
      // for the post.
      const getDetail = () => ({ sourceId: 2, status: PostStatus.RECYCLED_BY_AUTHOR });
      router.service(Post, { deletePost: () => ({}), getDetail });
    },
  });
  const posts = postStoreOf(services);
  await posts.delete(1);
  // `ready` reads the storage once, so post 1 must be gone from there before the controller below
  // is created.
  await expect.poll(() => readFootprints(services, 'post')).toMatchObject([{ post_id: 2 }]);
  const footprints = new Footprints(services, new AbortController().signal);
  await footprints.ready();
  expect(footprints.posts).toHaveLength(1);
  // Its page, opened from here, has found it gone.
  await posts.loadDetail(2);
  expect(footprints.posts).toEqual([]);
});

it('tell beside the visitors at once with whom of them the user has just been', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  const { controller: visitors, end } = openController((signal) => new MeVisitors(services, signal));
  // Waits for the empty list to be read first. The entry expected below must therefore have been
  // picked up after `addFootprint`.
  await expect.poll(() => visitors.visited).toEqual([]);
  await addFootprint(services, 'user', { user_id: 5 });
  visitors.select(1);
  await expect.poll(() => visitors.visited).toMatchObject([{ user_id: 5 }]);
  end();
});
