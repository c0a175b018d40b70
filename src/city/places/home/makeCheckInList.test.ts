import { expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/testApp';
import { makeCheckInList } from './makeCheckInList';

it('whoever is blocked takes his check-ins along', async () => {
  const posts = [1, 2].map((userId) => ({ postId: userId + 10, author: { userId } }));
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) => router.service(Post, { getListByClubId: () => ({ posts, cursor: 0 }) }),
  });
  const checkIns = makeCheckInList(services, 7);
  await checkIns.refresh();
  peopleOf(services).note({ userId: 1, isBlocking: true });
  expect(checkIns.items.map(({ postId }) => postId)).toEqual([12]);
});
