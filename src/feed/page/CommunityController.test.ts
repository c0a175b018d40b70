/*
 * Tests the hot and follow feeds through a real `CommunityController` whose back end is a small
 * fake. For the follow feed, `startCommunity` builds the app around `followedIds`, the server's
 * record of follows; the tests change follows through `people` and read the result with
 * `shownIds`. Calls to `people` aren't awaited, so a check right after one sees only its local
 * effect, while `vi.waitFor` leaves time for the server's response. The remaining tests set up
 * their own server lists and change them after the first load.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { createDeferred } from '@/app/createDeferred';
import { openController } from '@/app/navigation/testPage';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { postStoreOf } from '../store/postStoreOf';
import { CommunityController, FOLLOW } from './CommunityController';

/** User ids. */
const ANN = 2;
const BEN = 3;
const STRANGER = 9;

/**
 * The ids descend in the order of `allPosts`, and the expected lists below keep that order.
 */
const BENS_POST = 13;
const ANNS_FORWARD = 12;
const ANNS_POST = 11;

/**
 * The author of the forward is a stranger whom no test follows, so post 12 can only appear because
 * Ann forwarded it.
 */
const allPosts = [
  { postId: BENS_POST, sourceId: BENS_POST, author: { userId: BEN } },
  { postId: ANNS_FORWARD, sourceId: 1, author: { userId: STRANGER }, forwardUser: { userId: ANN } },
  { postId: ANNS_POST, sourceId: ANNS_POST, author: { userId: ANN } },
];

interface FakeServer {
  /** The users whom the signed-in user follows. The server lists their posts. */
  followedIds?: Set<number>;
  /** Delays the server's response to a follow. */
  followDelay?: Promise<void>;
}

/**
 * The default set is created anew on each call, so follows don't leak from one test into the next.
 */
async function startCommunity({ followedIds = new Set([ANN]), followDelay }: FakeServer = {}) {
  // Reads `followedIds` at each request, so a follow or unfollow changes the next response. A
  // forward is listed by its forwarder, but `isFollowing` is about the author: with only Ann
  // followed, post 12 is listed with `isFollowing` false.
  const listFollowedPosts = () =>
    allPosts
      .filter(({ author, forwardUser }) => followedIds.has((forwardUser ?? author).userId))
      .map((post) => makePostPublicInfo({ ...post, isFollowing: followedIds.has(post.author.userId) }));
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Post, {
        getListByPublic: () => ({}),
        getListByFollow: () => ({ list: listFollowedPosts() }),
      });
      router.service(Relation, {
        // The follow is recorded only after the delay, so a list request that comes earlier still
        // gets the old posts.
        async follow({ sourceId }) {
          await followDelay;
          followedIds.add(sourceId);
          return {};
        },
        unfollow({ sourceId }) {
          followedIds.delete(sourceId);
          return {};
        },
      });
    },
  });
  const page = openController(() => new CommunityController(services));
  onTestFinished(page.end);
  const community = page.controller;
  const shownIds = () => community.follow.items;
  // Acts like a visit to another page that is opened on top of this one and closed again.
  const leaveAndReturn = () => {
    page.cover();
    page.uncover();
  };
  return { community, people: peopleOf(services), followedIds, shownIds, leaveAndReturn };
}

/** Opens the follow feed of a user who follows Ann. */
async function openFollowFeed() {
  const feed = await startCommunity();
  feed.community.selectTab(FOLLOW);
  // Waiting for the first page keeps later checks for an empty list from passing merely because
  // nothing has loaded yet.
  await vi.waitFor(() => expect(feed.shownIds()).toEqual([ANNS_FORWARD, ANNS_POST]));
  return feed;
}

describe('the follow feed', () => {
  it('shows the posts of a newly followed author when the user returns to the feed', async () => {
    const { people, shownIds, leaveAndReturn } = await openFollowFeed();
    void people.follow(BEN);
    leaveAndReturn();
    await vi.waitFor(() => expect(shownIds()).toEqual([BENS_POST, ANNS_FORWARD, ANNS_POST]));
  });

  it('immediately hides the posts and forwards of an unfollowed user', async () => {
    const { followedIds, people, shownIds, leaveAndReturn } = await openFollowFeed();
    void people.unfollow(ANN);
    // Nothing is awaited since the unfollow, so the posts must vanish without the server's answer.
    expect(shownIds()).toEqual([]);
    leaveAndReturn();
    // Once the server has recorded the unfollow, the posts must still be gone, even though the
    // user has returned to the feed.
    await vi.waitFor(() => expect(followedIds).toEqual(new Set()));
    expect(shownIds()).toEqual([]);
  });

  it('shows an author’s posts again as soon as the user follows the author again', async () => {
    const { people, shownIds } = await openFollowFeed();
    void people.unfollow(ANN);
    void people.follow(ANN);
    // This check runs synchronously, so no response can have brought the posts back: the client
    // must have kept them while they were hidden.
    expect(shownIds()).toEqual([ANNS_FORWARD, ANNS_POST]);
  });

  it('still hides an author’s posts after an unblock, because blocking also ended the follow', async () => {
    const { people, shownIds } = await openFollowFeed();
    void people.block(ANN);
    void people.unblock(ANN);
    expect(shownIds()).toEqual([]);
  });

  it('loads posts as soon as the server has confirmed the user’s first follow', async () => {
    const followDelay = createDeferred();
    const { community, people, shownIds } = await startCommunity({
      followedIds: new Set(),
      followDelay: followDelay.promise,
    });
    // The follow must start before the tab is selected but stay unanswered, so that the feed's
    // first request finds no followed users and the feed is empty.
    void people.follow(ANN);
    community.selectTab(FOLLOW);
    await vi.waitFor(() => expect(community.follow.empty).toBe(true));
    // The test neither selects the tab again nor returns to the page, so the posts can only come
    // from the feed's own reaction to the confirmed follow.
    followDelay.resolve();
    await vi.waitFor(() => expect(shownIds()).toEqual([ANNS_FORWARD, ANNS_POST]));
  });
});

it('the hot feed shows the user’s new post on top as soon as it is published', async () => {
  const newPost = makePostPublicInfo({ postId: 2, sourceId: 2 });
  const list = [makePostPublicInfo({ postId: 1, sourceId: 1 })];
  const { services } = await startTestApp({
    backEnd: (router) => router.service(Post, { getListByPublic: () => ({ list }) }),
  });
  const { controller: community, end } = openController(() => new CommunityController(services));
  onTestFinished(end);
  await vi.waitFor(() => expect(community.hot.items).toEqual([1]));
  // The server's list gets the post before the store announces it, so any request that follows the
  // announcement already finds it. The fake returns this same array each time.
  list.unshift(newPost);
  postStoreOf(services).addPublished(newPost);
  await vi.waitFor(() => expect(community.hot.items).toEqual([2, 1]));
});

describe('when the user returns to the app, the feeds', () => {
  /** Opens both feeds, which show post 1. While the app is in the background, post 2 is published. */
  async function openFeeds() {
    const postIds = [1];
    // Builds the response at each request, so ids that are added to `postIds` later appear in the
    // next one.
    const list = () => ({ list: postIds.map((postId) => makePostPublicInfo({ postId, sourceId: postId })) });
    const { services, enterState, calls } = await startTestApp({
      backEnd: (router) => router.service(Post, { getListByPublic: list, getListByFollow: list }),
    });
    const { controller: community, end } = openController(() => new CommunityController(services));
    onTestFinished(end);
    // The hot feed starts when the page opens, but the follow feed loads only once its tab is
    // selected.
    community.selectTab(FOLLOW);
    const shown = () => ({ hot: community.hot.items, follow: community.follow.items });
    await vi.waitFor(() => expect(shown()).toEqual({ hot: [1], follow: [1] }));

    // The spy passes calls through to the real clock until `returnAfter` sets a value.
    const now = vi.spyOn(Date, 'now');
    onTestFinished(() => now.mockRestore());
    const returnAfter = (minutes: number) => {
      enterState('hidden');
      postIds.unshift(2);
      // Forgets the requests of the first load, so that `listRequests` names only those made after
      // the return.
      calls.length = 0;
      // The clock must jump between the two state changes, so that the time passes while the app
      // is hidden. The argument is evaluated before the mock value is set: for 60 minutes,
      // 3,600,000 ms are added to the real time.
      now.mockReturnValue(Date.now() + minutes * 60_000);
      enterState('resumed');
    };
    // Sorted because the requests of the two feeds may arrive in either order.
    const listRequests = () => calls.filter((name) => name.startsWith('GetListBy')).sort();
    return { community, shown, listRequests, returnAfter };
  }

  it('add new posts if the user was away for an hour', async () => {
    const { shown, listRequests, returnAfter } = await openFeeds();
    returnAfter(60);
    await vi.waitFor(() => expect(shown()).toEqual({ hot: [2, 1], follow: [2, 1] }));
    expect(listRequests()).toEqual(['GetListByFollow', 'GetListByPublic']);
  });

  it('don’t refresh if the user was away for only 5 minutes', async () => {
    const { community, listRequests, returnAfter } = await openFeeds();
    returnAfter(5);
    // The feed runs only one request at a time, so this one would come after the request of a refresh.
    await community.hot.reload();
    // The single request is the explicit reload above. A refresh would have added a second
    // `GetListByPublic`.
    expect(listRequests()).toEqual(['GetListByPublic']);
  });
});
