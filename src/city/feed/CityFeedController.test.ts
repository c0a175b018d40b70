/*
 * Checks that the feed of a region picks up new posts in two ways: from the user's own publishing,
 * and from the server when the app returns after a long absence. Both tests run the real
 * controller against a fake back end.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { openController } from '@/app/navigation/testPage';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { startTestApp } from '@/test/startTestApp';
import { CityFeedController } from './CityFeedController';

/** Opens the feed of a region with one post. `publish` adds another post on the server. */
async function openFeed() {
  const infoOf = (postId: number) => makePostPublicInfo({ postId, sourceId: postId });
  const postIds = [1];
  const { services, enterState } = await startTestApp({
    // The list is built anew for each request, so a post added by `publish` is part of the next
    // reply.
    backEnd: (router) => router.service(Post, { getListByCodeAll: () => ({ list: postIds.map(infoOf) }) }),
  });
  const { controller, end } = openController(() => new CityFeedController(services, '310000'));
  onTestFinished(end);
  const expectPosts = (...ids: number[]) => vi.waitFor(() => expect(controller.posts.items).toEqual(ids));
  await expectPosts(1);
  const publish = (postId: number) => {
    // The server lists the newest post first.
    postIds.unshift(postId);
    return infoOf(postId);
  };
  return { services, enterState, expectPosts, publish };
}

it('the city’s feed shows the user’s new post at the top', async () => {
  const { services, expectPosts, publish } = await openFeed();
  postStoreOf(services).addPublished(publish(2));
  await expectPosts(2, 1);
});

it('the city’s feed loads new posts when the user returns to the app after an hour', async () => {
  const { enterState, expectPosts, publish } = await openFeed();
  publish(3);
  enterState('hidden');
  // The clock is an hour ahead only while the app returns, which makes the loaded posts count as
  // outdated. The requests that follow run with the real time again.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await expectPosts(3, 1);
});
