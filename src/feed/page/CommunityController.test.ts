import { expect, it, vi } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { openController } from '@/app/navigation/testPage';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { CommunityController, FOLLOW } from './CommunityController';

it('the follow feed hides unfollowed users at once and adds newly followed ones when the user returns to it', async () => {
  const followed = new Set([2]);
  const written = [
    { postId: 13, sourceId: 13, author: { userId: 3 } },
    { postId: 12, sourceId: 1, author: { userId: 9 }, forwardUser: { userId: 2 } },
    { postId: 11, sourceId: 11, author: { userId: 2 } },
  ];
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Post, {
        getListByPublic: () => ({}),
        getListByFollow: () => ({
          list: written
            .filter(({ author, forwardUser }) => followed.has((forwardUser ?? author).userId))
            .map((post) => makePostPublicInfo({ ...post, isFollowing: followed.has(post.author.userId) })),
        }),
      });
      router.service(Relation, {
        follow({ sourceId }) {
          followed.add(sourceId);
          return {};
        },
        unfollow({ sourceId }) {
          followed.delete(sourceId);
          return {};
        },
      });
    },
  });
  const community = new CommunityController(services);
  community.ready();
  community.onVisible();
  community.selectTab(FOLLOW);
  const shown = () => community.follow.items;
  await vi.waitFor(() => expect(shown()).toEqual([12, 11]));
  const people = peopleOf(services);
  void people.follow(3);
  community.onVisible();
  await vi.waitFor(() => expect(shown()).toEqual([13, 12, 11]));
  void people.unfollow(2);
  expect(shown()).toEqual([13]);
  // If the user follows the person again, their posts reappear without a request.
  void people.follow(2);
  expect(shown()).toEqual([13, 12, 11]);
  void people.unfollow(2);
  community.onVisible();
  await vi.waitFor(() => expect(followed).toEqual(new Set([3])));
  expect(shown()).toEqual([13]);
  void people.block(3);
  void people.unblock(3);
  expect(shown()).toEqual([]);
});

it('the empty follow feed loads as soon as the server has processed the first follow', async () => {
  let respond = () => {};
  const response = new Promise<void>((resolve) => {
    respond = resolve;
  });
  let isFollowing = false;
  const post = makePostPublicInfo({ postId: 11, sourceId: 11, author: { userId: 2 } });
  const { services } = await startTestApp({
    backEnd: (router) => {
      router.service(Post, {
        getListByPublic: () => ({}),
        getListByFollow: () => ({ list: isFollowing ? [post] : [] }),
      });
      router.service(Relation, {
        async follow() {
          await response;
          isFollowing = true;
          return {};
        },
      });
    },
  });
  const { controller: community, end } = openController(() => new CommunityController(services));
  void peopleOf(services).follow(2);
  community.selectTab(FOLLOW);
  await vi.waitFor(() => expect(community.follow.empty).toBe(true));
  respond();
  await vi.waitFor(() => expect(community.follow.items).toEqual([11]));
  end();
});

it('both feeds load new posts when the app returns after an hour, but not after five minutes', async () => {
  const written = [1];
  const list = () => ({ list: written.map((postId) => makePostPublicInfo({ postId, sourceId: postId })) });
  const { services, enterState } = await startTestApp({
    backEnd: (router) => router.service(Post, { getListByPublic: list, getListByFollow: list }),
  });
  const { controller: community, end } = openController(() => new CommunityController(services));
  community.selectTab(FOLLOW);
  const shown = () => [community.hot.items, community.follow.items];
  await vi.waitFor(() => expect(shown()).toEqual([[1], [1]]));
  const now = vi.spyOn(Date, 'now');
  const returnAfter = (minutes: number) => {
    enterState('hidden');
    now.mockReturnValue(Date.now() + minutes * 60_000);
    enterState('resumed');
  };
  written.unshift(2);
  returnAfter(5);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(shown()).toEqual([[1], [1]]);
  returnAfter(60);
  await vi.waitFor(() =>
    expect(shown()).toEqual([
      [2, 1],
      [2, 1],
    ]),
  );
  end();
  vi.restoreAllMocks();
});
