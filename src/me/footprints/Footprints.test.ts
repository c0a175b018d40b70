import { expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { readFootprints } from '@/app/stores/footprints';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/testApp';
import { Footprints } from './Footprints';

it('know after a new start whom the user blocks, and forget him', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 }, '7_history_user': [{ user_id: 3 }, { user_id: 5 }] },
    backEnd: (router) => router.service(Blacklist, { getList: () => ({ list: [{ userId: 3 }] }) }),
  });
  const footprints = new Footprints(services);
  await footprints.ready();
  await expect.poll(() => footprints.users?.map(({ user_id }) => user_id)).toEqual([5]);
  await expect.poll(() => readFootprints(services, 'user')).toMatchObject([{ user_id: 5 }]);
  // With the last of them the list is empty, and says so.
  peopleOf(services).note({ userId: 5, isBlocking: true });
  expect(footprints.users).toEqual([]);
});

it('lose a post that its author deletes, also for the next start', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 }, '7_history_post': [{ post_id: 1 }, { post_id: 2 }] },
    backEnd: (router) => router.service(Post, { deletePost: () => ({}) }),
  });
  await postStoreOf(services).delete(1);
  await expect.poll(() => readFootprints(services, 'post')).toMatchObject([{ post_id: 2 }]);
});
