import { expect, it, vi } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { openController } from '@/app/navigation/testPage';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { startTestApp } from '@/start/startTestApp';
import { CityFeedController } from './CityFeedController';

it('begins with what the user has just published, and with what others wrote while he was away for hours', async () => {
  const infoOf = (postId: number) => makePostPublicInfo({ postId, sourceId: postId });
  const written = [1];
  const { services, enterState } = await startTestApp({
    backEnd: (router) => router.service(Post, { getListByCodeAll: () => ({ list: written.map(infoOf) }) }),
  });
  const { controller, end } = openController(() => new CityFeedController(services, '310000'));
  const isShown = (...ids: number[]) => vi.waitFor(() => expect(controller.posts.items).toEqual(ids));
  await isShown(1);
  written.unshift(2);
  postStoreOf(services).addPublished(infoOf(2));
  await isShown(2, 1);
  written.unshift(3);
  enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  await isShown(3, 2, 1);
  now.mockRestore();
  end();
});
