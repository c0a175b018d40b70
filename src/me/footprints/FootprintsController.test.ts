import { expect, it } from 'vitest';
import { Post, PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { openController } from '@/app/navigation/testPage';
import { addFootprint, readFootprints } from '@/app/stores/footprints';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { MeVisitorsController } from '../visitors/MeVisitorsController';
import { FootprintsController } from './FootprintsController';

it('removes blocked people from the stored footprints, and only hides suspended accounts', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 }, '7_history_user': [{ user_id: 3 }, { user_id: 4 }, { user_id: 5 }] },
    backEnd: (router) => router.service(Blacklist, { getList: () => ({ list: [{ userId: 3 }] }) }),
  });
  peopleOf(services).merge({ userId: 4, isUnavailable: true });
  const footprints = new FootprintsController(services, new AbortController().signal);
  await footprints.ready();
  await expect.poll(() => footprints.users?.map(({ user_id }) => user_id)).toEqual([5]);
  await expect.poll(() => readFootprints(services, 'user')).toMatchObject([{ user_id: 4 }, { user_id: 5 }]);
  // An empty list, unlike an undefined one, shows a placeholder.
  peopleOf(services).patch({ userId: 5, isBlocking: true });
  expect(footprints.users).toEqual([]);
});

it('removes deleted posts from the footprints', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 }, '7_history_post': [{ post_id: 1 }, { post_id: 2 }] },
    backEnd: (router) => {
      const getDetail = () => ({ sourceId: 2, status: PostStatus.RECYCLED_BY_AUTHOR });
      router.service(Post, { deletePost: () => ({}), getDetail });
    },
  });
  const posts = postStoreOf(services);
  await posts.delete(1);
  await expect.poll(() => readFootprints(services, 'post')).toMatchObject([{ post_id: 2 }]);
  const footprints = new FootprintsController(services, new AbortController().signal);
  await footprints.ready();
  expect(footprints.posts).toHaveLength(1);
  // The user opens the other post, which its author has deleted.
  await posts.loadDetail(2);
  expect(footprints.posts).toEqual([]);
});

it('adds a visitor to the visit history after the user has opened their page', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  const { controller: page, end } = openController((signal) => new MeVisitorsController(services, signal));
  await expect.poll(() => page.visited).toEqual([]);
  await addFootprint(services, 'user', { user_id: 5 });
  page.select(1);
  await expect.poll(() => page.visited).toMatchObject([{ user_id: 5 }]);
  end();
});
