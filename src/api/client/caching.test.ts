import type { ConnectRouter } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Product as ProductService } from '@/api/schema/gen/product/v1/product_pb';
import { Search as SearchService } from '@/api/schema/gen/search/v1/search_pb';
import { Blacklist, Like, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { cachedReply } from './callApi';
import { fakeApi } from './fakeApi';
import { FeedPost } from './feed';
import { Product } from './product';
import { Search } from './search';
import { SnsBlacklist, SnsLike, SnsRelation } from './sns';
import { TrackOnline } from './track';

/** A fake server whose lists have this many items. */
const listsOf = (length: number) => (router: ConnectRouter) => {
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

it.each<[title: string, call: () => Promise<unknown>, itemCount: number, key?: string]>([
  ['an empty Follow feed', () => FeedPost.getListByFollow(0), 0, '7_follow_post_list'],
  ['the second page of the Follow feed', () => FeedPost.getListByFollow(3.5), 20],
  ['a full page of the HOT feed', () => FeedPost.getListByPublic(3.5), 16, 'public_post_list'],
  ['a short page of the HOT feed', () => FeedPost.getListByPublic(0), 15],
  ['the user’s own posts', () => FeedPost.getListBySelf(10, 0), 1, '7_my_post_list'],
  ['the second page of the user’s own posts', () => FeedPost.getListBySelf(10, 3.5), 1],
  ['the posts of a place', () => FeedPost.getListByClubId(4, 0), 1, 'club_post_list_4'],
  ['followers', () => SnsRelation.getFollower(0), 1, '7_fans_list'],
  ['the posts of a user who has deleted all of them', () => FeedPost.getListByUser(5, 0), 0, 'post_list_5'],
  ['the second page of followers', () => SnsRelation.getFollower(12.5), 1],
  ['an empty list of likes', () => SnsLike.getLikedList(0), 0, '7_belike_list'],
  ['all users to mention', () => SnsRelation.getMentionList('', 1), 0, 'at_users_list'],
  ['users to mention by name', () => SnsRelation.getMentionList('a', 1), 1],
  ['users nearby', () => Search.queryNearbyUser({ page: 1 }), 1, 'nearby_list'],
  ['the second page of users nearby', () => Search.queryNearbyUser({ page: 2 }), 1],
  [
    'an empty list of users in a region',
    () => Search.queryUserByCode({ adminCode: '330000' }),
    0,
    'nearby_user_list_330000',
  ],
  ['the region of a position', () => TrackOnline.getAdminCodeByGeo(), 1, 'my_area'],
  ['a position without a region', () => TrackOnline.getAdminCodeByGeo(), 0],
])('caches only replies that a page can show first when it opens: %s', async (_, call, itemCount, key) => {
  const app = fakeApi(listsOf(itemCount));
  await call();
  expect([...app.cached.keys()]).toEqual(key ? [key] : []);
});

it('cachedReply returns the cached reply of the same request without sending it', async () => {
  const app = fakeApi(listsOf(2));
  expect(await cachedReply(() => FeedPost.getListByClubId(4, 0))).toBeUndefined();
  expect(app.calls).toHaveLength(0);
  await FeedPost.getListByClubId(4, 0);
  expect((await cachedReply(() => FeedPost.getListByClubId(4, 0)))?.posts).toHaveLength(2);
  expect(await cachedReply(() => FeedPost.getListByClubId(5, 0))).toBeUndefined();
  expect(app.calls).toHaveLength(1);
});

it('stores a balance and a block count of 0', async () => {
  const app = fakeApi(({ service }) => {
    service(ProductService, { getCoin: () => ({ coin: 0 }) });
    service(Blacklist, { getCount: () => ({ count: 0 }) });
  });
  app.stored.set('7_spark_balance', 12.5).set('7_my_block_list_count', 3);
  await Product.getCoin();
  await SnsBlacklist.getCount();
  expect([...app.stored.values()]).toEqual([0, 0]);
});
