import { expect, it, vi } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { openController } from '@/app/navigation/testPage';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { startTestApp } from '@/start/startTestApp';
import { CityFeedController } from './CityFeedController';

it('adds the user’s new post at the top, and the posts of others when the user returns after an hour', async () => {
  const infoOf = (postId: number) => makePostPublicInfo({ postId, sourceId: postId });
  const postIds = [1];
  const { services, enterState } = await startTestApp({
    backEnd: (router) => router.service(Post, { getListByCodeAll: () => ({ list: postIds.map(infoOf) }) }),
  });
  const { controller, end } = openController(() => new CityFeedController(services, '310000'));
  const expectPosts = (...ids: number[]) => vi.waitFor(() => expect(controller.posts.items).toEqual(ids));
  await expectPosts(1);
  postIds.unshift(2);
  postStoreOf(services).addPublished(infoOf(2));
  await expectPosts(2, 1);
  postIds.unshift(3);
  enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  await expectPosts(3, 2, 1);
  now.mockRestore();
  end();
});
