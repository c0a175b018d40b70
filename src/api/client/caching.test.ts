/*
 * Checks which replies the API client keeps, and under which keys. Two tables run API functions
 * against a fake server whose lists have a chosen length, then look at the keys in the fake app's
 * cache: the first table expects exactly one key, the second none. The last two tests cover
 * reading a cached reply without a request and overwriting stored numbers with 0.
 */
import type { ConnectRouter } from '@connectrpc/connect';
import { describe, expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Product as ProductService } from '@/api/schema/gen/product/v1/product_pb';
import { Search as SearchService } from '@/api/schema/gen/search/v1/search_pb';
import { Blacklist, Like, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { cachedReply } from './cachedReply';
import { fakeApi } from './fakeApi';
import { FeedPost } from './feed';
import { Product } from './product';
import { Search } from './search';
import { SnsBlacklist, SnsLike, SnsRelation } from './sns';
import { TrackOnline } from './track';

/** Creates the routes of a fake server whose lists have this many items. */
const listsOf = (length: number) => (router: ConnectRouter) => {
  // The items are empty because only their number matters here. Protobuf fills their fields with
  // default values.
  const list = Array.from({ length }, () => ({}));
  const reply = () => ({ list });
  router.service(Post, {
    getListByFollow: reply,
    getListByPublic: reply,
    getListBySelf: reply,
    getListByUser: reply,
    getListByClubId: () => ({ posts: list }),
  });
  router.service(Relation, { getFollower: reply, getMentionList: () => ({ users: list }) });
  router.service(Like, { getLikedList: reply });
  router.service(SearchService, { queryNearbyUser: reply, queryUserByCode: reply });
  router.service(Online, { getAdminCodeByGeo: () => ({ adminCode: length ? '310000' : '' }) });
};

describe('the API client caches', () => {
  // A cursor of 0 asks for the first page, and 3.5 stands for a later one. Keys that begin with
  // `7_` belong to user 7, in the form that `userKey` builds, while `public_post_list` contains no
  // user id.
  it.each<[title: string, itemCount: number, call: () => Promise<unknown>, key: string]>([
    ['the first page of the Follow feed', 20, () => FeedPost.getListByFollow(0), '7_follow_post_list'],
    ['an empty Follow feed', 0, () => FeedPost.getListByFollow(0), '7_follow_post_list'],
    ['any full page of the HOT feed', 16, () => FeedPost.getListByPublic(3.5), 'public_post_list'],
    ['the user’s own posts', 1, () => FeedPost.getListBySelf(10, 0), '7_my_post_list'],
    ['the posts of a place', 1, () => FeedPost.getListByClubId(4, 0), 'club_post_list_4'],
    [
      'the empty list of posts of a user who has deleted all posts',
      0,
      () => FeedPost.getListByUser(5, 0),
      'post_list_5',
    ],
    ['followers', 1, () => SnsRelation.getFollower(0), '7_fans_list'],
    ['an empty list of likes', 0, () => SnsLike.getLikedList(0), '7_belike_list'],
    ['all users to mention', 0, () => SnsRelation.getMentionList('', 1), 'at_users_list'],
    ['users nearby', 1, () => Search.queryNearbyUser({ page: 1 }), 'nearby_list'],
    [
      'an empty list of users in a region',
      0,
      () => Search.queryUserByCode({ adminCode: '330000' }),
      'nearby_user_list_330000',
    ],
    ['the region of a position', 1, () => TrackOnline.getAdminCodeByGeo(), 'my_area'],
  ])('%s', async (_, itemCount, call, key) => {
    const app = fakeApi(listsOf(itemCount));
    await call();
    // Comparing the whole list of keys also fails if the call has stored something under a second
    // key.
    expect([...app.cached.keys()]).toEqual([key]);
  });
});

describe('the API client doesn’t cache', () => {
  // The HOT page has 15 items here and 16 in the table above. Together, the two rows fix the
  // shortest page that is cached, and show that the cursor doesn't matter for this feed.
  it.each<[title: string, itemCount: number, call: () => Promise<unknown>]>([
    ['the second page of the Follow feed', 20, () => FeedPost.getListByFollow(3.5)],
    ['a short page of the HOT feed', 15, () => FeedPost.getListByPublic(0)],
    ['the second page of the user’s own posts', 1, () => FeedPost.getListBySelf(10, 3.5)],
    ['the second page of followers', 1, () => SnsRelation.getFollower(12.5)],
    ['users to mention by name', 1, () => SnsRelation.getMentionList('a', 1)],
    ['the second page of users nearby', 1, () => Search.queryNearbyUser({ page: 2 })],
    ['the missing region of a position at sea', 0, () => TrackOnline.getAdminCodeByGeo()],
  ])('%s', async (_, itemCount, call) => {
    const app = fakeApi(listsOf(itemCount));
    await call();
    // One request was sent, so the cache is empty because of the caching rules, and not because
    // the call was skipped.
    expect(app.calls).toHaveLength(1);
    expect([...app.cached.keys()]).toEqual([]);
  });
});

it('cachedReply returns the cached reply to a request without sending the request', async () => {
  const app = fakeApi(listsOf(2));
  expect(await cachedReply(() => FeedPost.getListByClubId(4, 0))).toBeUndefined();
  expect(app.calls).toHaveLength(0);
  // Only this call reaches the server. It fills the cache under `club_post_list_4`, which the next
  // line reads.
  await FeedPost.getListByClubId(4, 0);
  expect((await cachedReply(() => FeedPost.getListByClubId(4, 0)))?.posts).toHaveLength(2);
  // The key contains the club's id, so club 5 doesn't get the reply of club 4.
  expect(await cachedReply(() => FeedPost.getListByClubId(5, 0))).toBeUndefined();
  expect(app.calls).toHaveLength(1);
});

it('the cached balance and number of blocked users are updated even if they drop to 0', async () => {
  const app = fakeApi(({ service }) => {
    service(ProductService, { getCoin: () => ({ coin: 0 }) });
    service(Blacklist, { getCount: () => ({ count: 0 }) });
  });
  // The old values differ from 0, so the test fails if a new value of 0 is skipped as falsy.
  app.stored.set('7_spark_balance', 12.5).set('7_my_block_list_count', 3);
  await Product.getCoin();
  await SnsBlacklist.getCount();
  // Overwriting a key of a map keeps its position, so the balance still comes before the count.
  expect([...app.stored.values()]).toEqual([0, 0]);
});
