/*
 * Drives a `PostStore` against a fake post service and checks what entries and lists show after
 * likes, deletions, cached data and failed requests. `createFilledStore` first loads three posts
 * from the fake server, one of them a forwarded copy of another, while `createEmptyStore` begins
 * with nothing and suits merges from a cache. Many cases turn on the order of events: each request
 * gets a logical time when it starts, and a late answer must not undo newer knowledge. The tests
 * therefore control debouncing through fake timers and hold back answers with deferred promises.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type ServiceImpl } from '@connectrpc/connect';
import { autorun } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { FeedPost } from '@/api/client/feed';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import {
  GetDetailReplySchema,
  type PostPublicInfo,
  Post as PostService,
  PostStatus,
  PostVisible,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { createDeferred } from '@/app/createDeferred';
import { MUTATION_DEBOUNCE_MS } from '@/app/sync/MutationQueue';
import { texts } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { People } from '@/people/People';
import { makePostList } from './makePostList';
import { PostStore } from './PostStore';
import { WithheldPosts } from './WithheldPosts';

/** The signed-in user of `fakeApi`. */
const OWN_ID = 7;
const FORWARDER_ID = 5;
const author = { userId: 3, nickname: '南风' };

const POST = 10;
const OTHER_POST = 11;
/** The id of `POST` after another user has forwarded it. */
const FORWARD = 20;

/**
 * Shared by the original and its forwarded copy. The counts are the base for later checks: a like
 * turns 4 into 5, and deleting the forwarded copy turns 3 into 2.
 */
const content = { sourceId: POST, author, content: '早', likeCount: 4, forwardCount: 3 };
const listedPost = makePostPublicInfo({ ...content, postId: POST });
/**
 * Its own id 20 differs from `sourceId` 10, so the store keeps a `Forward` for 20 and one post
 * under 10. `entry(FORWARD)` joins the two, which is why changes to `POST` show here too.
 */
const listedForward = makePostPublicInfo({
  ...content,
  postId: FORWARD,
  forwardUser: { userId: FORWARDER_ID },
});
const listedOther = makePostPublicInfo({ postId: OTHER_POST, sourceId: OTHER_POST, author, content: '晚' });

const failRequest = () => {
  throw new ConnectError('不行', Code.Internal);
};
/**
 * `loadDetail` treats this code as an answer, namely that the post is missing, unlike the failure
 * above, which says nothing about the post.
 */
const failWithNotFound = () => {
  throw new ConnectError('该动态已删除或不可见', Code.NotFound);
};

/** Creates a store that has loaded `POST`, `FORWARD` and `OTHER_POST`. */
async function createFilledStore(
  service: Partial<ServiceImpl<typeof PostService>> = {},
  withheld?: WithheldPosts,
) {
  // Handlers in `service` are spread last, so a test can replace a default such as `likePost` or
  // add `getDetail`, which has no default here.
  const api = fakeApi((router) => {
    router.service(PostService, {
      getListByPublic: () => ({ list: [listedPost, listedForward, listedOther] }),
      likePost: () => ({}),
      deletePost: () => ({}),
      ...service,
    });
  });
  const posts = new PostStore(new People(api.session), undefined, withheld);
  const list = makePostList(posts, { load: FeedPost.getListByPublic });
  await list.refresh();
  return { posts, list, ...api };
}

const createEmptyStore = (withheld?: WithheldPosts) =>
  new PostStore(new People({ userId: OWN_ID }), undefined, withheld);

const idsOf = (list: readonly PostPublicInfo[]) => list.map(({ postId }) => postId);

// Just these two timers are faked, enough to control the debounce. `Date` stays real, so tests
// about elapsed time mock `Date.now` themselves.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

describe('cached lists of posts', () => {
  it('show only public posts and the user’s own posts', () => {
    const fansOnly = makePostPublicInfo({
      ...listedOther,
      postId: 12,
      visible: PostVisible.ONLY_FOLLOWERS,
    });
    // Private, yet written by the signed-in user, so `isCacheable` lets it through. The
    // followers-only post above belongs to user 3 and is never merged, because a cache can't tell
    // whether it may still be seen.
    const ownPrivate = makePostPublicInfo({
      postId: 13,
      visible: PostVisible.PRIVATE,
      author: { userId: OWN_ID },
    });
    const shown = createEmptyStore().mergeCachedList([listedOther, fansOnly, ownPrivate]);
    expect(idsOf(shown)).toEqual([OTHER_POST, ownPrivate.postId]);
  });

  it('don’t overwrite newer data from the server', async () => {
    const { posts } = await createFilledStore();
    // The id 21 is new to the store, but its source 10 is already there from the server. The merge
    // must add the forward and still leave the post's text and 4 likes alone.
    const cachedForward = makePostPublicInfo({
      ...listedForward,
      postId: 21,
      likeCount: 1,
      content: '早安',
    });
    posts.mergeCachedList([cachedForward]);
    expect(posts.entry(21)!.post).toMatchObject({ content: '早', likeCount: 4 });
  });
});

it('the cached details of another user’s post are shown only if the post is public', () => {
  const posts = createEmptyStore();
  const cachedDetail = (visible: PostVisible) =>
    create(GetDetailReplySchema, { sourceId: POST, author, visible });
  posts.mergeCachedDetail(cachedDetail(PostVisible.ONLY_FOLLOWERS));
  expect(posts.post(POST)).toBeUndefined();
  posts.mergeCachedDetail(cachedDetail(PostVisible.PUBLIC));
  expect(posts.post(POST)).toBeDefined();
});

describe('a like on a post', () => {
  const liked = { like: true, likeCount: 5 };
  const notLiked = { like: false, likeCount: 4 };

  it('appears immediately on the post and its forwarded copies', async () => {
    const { posts } = await createFilledStore();
    // No timer is advanced, so the request hasn't been sent yet and the change comes from the
    // pending mutation alone.
    posts.like(POST, true);
    expect(posts.entry(POST)!.post).toMatchObject(liked);
    expect(posts.entry(FORWARD)!.post).toMatchObject(liked);
  });

  it('doesn’t re-render other posts', async () => {
    const { posts } = await createFilledStore();
    const rendered: number[] = [];
    for (const postId of [POST, FORWARD, OTHER_POST])
      autorun(() => posts.entry(postId) && rendered.push(postId));
    // Each `autorun` runs once when created and records its id. Clearing the array leaves just the
    // runs that the like causes.
    rendered.length = 0;
    posts.like(POST, true);
    expect(rendered).toEqual([POST, FORWARD]);
  });

  it('is rolled back with an error message if the server refuses it', async () => {
    const { posts, toasts } = await createFilledStore({ likePost: failRequest });
    posts.like(POST, true);
    // The like is sent only after the debounce time. The async variant also lets promise callbacks
    // run between timers, so the refusal is handled before the checks.
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    expect(posts.entry(FORWARD)!.post).toMatchObject(notLiked);
    expect(toasts).toEqual(['不行']);
  });

  it('stays visible if the posts reload before the like has been sent', async () => {
    const { posts, list } = await createFilledStore();
    posts.like(POST, true);
    // The server still answers with 4 likes, because the debounced request hasn't left. The
    // pending like has to be applied on top of the reloaded post.
    await list.refresh();
    expect(posts.post(POST)).toMatchObject(liked);
  });

  it('stays visible if an outdated server response arrives after the like was saved', async () => {
    const { posts } = await createFilledStore();
    posts.like(POST, true);
    const response = createDeferred<{ list: PostPublicInfo[] }>();
    // `load` takes its logical time at the call, before the like is sent and saved. The answer
    // with 4 likes is thus older than the saved like, although it arrives later.
    const loaded = posts.load(response.promise);
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    response.resolve({ list: [listedPost] });
    await loaded;
    expect(posts.post(POST)).toMatchObject(liked);
  });

  it('disappears after a refresh if the like was removed on the server', async () => {
    const { posts, list } = await createFilledStore();
    posts.like(POST, true);
    await vi.advanceTimersByTimeAsync(MUTATION_DEBOUNCE_MS);
    // This request starts after the like was saved, so its answer is newer and wins. The fake
    // server keeps reporting 4 likes, as if the like had been removed elsewhere.
    await list.refresh();
    expect(posts.post(POST)).toMatchObject(notLiked);
  });
});

it('the posts of a suspended author are hidden until the suspension ends', async () => {
  const { posts, list } = await createFilledStore();
  // User 3 wrote all three posts. The forwarded copy goes as well, although user 5 forwarded it,
  // because lists check both the author and the forwarder.
  posts.people.merge({ userId: author.userId, isUnavailable: true });
  expect(list.items).toEqual([]);
  await list.refresh();
  expect(list.items).toEqual([POST, FORWARD, OTHER_POST]);
});

describe('a deleted post', () => {
  it('disappears from all lists, and so do its forwarded copies', async () => {
    const { posts, list } = await createFilledStore();
    expect(list.items).toEqual([POST, FORWARD, OTHER_POST]);
    // Not awaited, because the post must be gone before the server answers. The copy 20 follows,
    // since `isRemovedFromLists` also looks up the source id.
    void posts.delete(POST);
    expect(list.items).toEqual([OTHER_POST]);
    await list.refresh();
    expect(list.items).toEqual([OTHER_POST]);
  });

  it('isn’t restored if the server returns the post before the deletion is complete', async () => {
    const { posts } = await createFilledStore({
      // Never settles, so the deletion stays pending while `loadDetail` brings back a post without
      // a deleted status.
      deletePost: () => new Promise(() => {}),
      getDetail: () => ({ sourceId: POST, author, content: '早' }),
    });
    void posts.delete(POST);
    await posts.loadDetail(POST);
    expect(posts.post(POST)!.status).toBe(PostStatus.RECYCLED_BY_AUTHOR);
  });

  it('keeps its stored author if the server’s response no longer names the author', async () => {
    const status = PostStatus.RECYCLED_BY_AUTHOR;
    // The answer has no author. For a stored post with a deleted status, `mergePost` takes over
    // the status alone; otherwise the forwarded copy would lose its author.
    const { posts } = await createFilledStore({ getDetail: () => ({ sourceId: POST, status }) });
    await posts.loadDetail(POST);
    expect(posts.entry(FORWARD)!.post).toMatchObject({ status, authorId: author.userId });
  });
});

it.each([
  ['post', POST],
  ['forwarded post', FORWARD],
])('a %s reappears if the server refuses to delete it', async (_, postId) => {
  const { posts, list, toasts } = await createFilledStore({
    deletePost: failRequest,
    // A refusal makes `setDeleted` load the details again, so this handler has to answer.
    getDetail: () => ({ ...content, status: PostStatus.NORMAL }),
  });
  expect(await posts.delete(postId)).toBe(false);
  expect(toasts).toEqual(['不行']);
  expect(list.items).toEqual([POST, FORWARD, OTHER_POST]);
  // `delete` doesn't wait for that reload, hence the polling. For the forwarded post the count
  // goes from 3 to 2 and back to 3.
  await vi.waitFor(() => expect(posts.isAvailable(postId)).toBe(true));
  expect(posts.post(POST)!.forwardCount).toBe(content.forwardCount);
});

it('deleting a forwarded post twice lowers the original post’s forward count only once', async () => {
  const { posts, list } = await createFilledStore();
  void posts.delete(FORWARD);
  // The id is already in `deleted`, so `setDeleted` would take a repeated call for a confirmation
  // and leave the count at 3 - 1 = 2.
  void posts.delete(FORWARD);
  expect(list.items).toEqual([POST, OTHER_POST]);
  expect(posts.post(POST)!.forwardCount).toBe(content.forwardCount - 1);
});

describe('a post that the server reports as missing', () => {
  const createStorage = () => ({
    initialValue: [],
    // Writes back to `initialValue`, so a second `WithheldPosts` built on the same object starts
    // with what the first one saved, as after a restart.
    save(value: never[]) {
      this.initialValue = value;
    },
    removeCopies: vi.fn(),
  });

  it('disappears without an error message, and so do its forwarded copies', async () => {
    const storage = createStorage();
    const service = { getDetail: failWithNotFound };
    const { posts, toasts } = await createFilledStore(service, new WithheldPosts(storage));
    await posts.loadDetail(POST);
    expect(posts.visibility(POST)).toBe('postGone');
    // The server was asked about `POST` alone. `visibility` falls back to the reason stored for
    // the source id.
    expect(posts.visibility(FORWARD)).toBe('postGone');
    expect(posts.visibility(OTHER_POST)).toBe('ok');
    expect(storage.removeCopies).toHaveBeenCalledWith(POST);
    expect(toasts).toEqual([]);
  });

  it('stays hidden after a restart until the server returns the post again', async () => {
    const storage = createStorage();
    const service = { getDetail: failWithNotFound };
    const { posts } = await createFilledStore(service, new WithheldPosts(storage));
    await posts.loadDetail(POST);

    const restarted = createEmptyStore(new WithheldPosts(storage));
    // Data from the cache can't lift a stored reason, because `merge` ignores anything not newer
    // than `FROM_CACHE`. The later `load` carries a real logical time and can.
    const shown = restarted.mergeCachedList([listedPost, listedForward, listedOther]);
    expect(idsOf(shown)).toEqual([OTHER_POST]);
    await restarted.load(Promise.resolve({ list: [listedPost] }));
    expect(restarted.isAvailable(POST)).toBe(true);
  });

  it('stays visible if a newer request has returned the post', async () => {
    const response = createDeferred<object>();
    const getDetail = vi.fn(() => response.promise);
    const { posts } = await createFilledStore({ getDetail });
    const detailLoaded = posts.loadDetail(POST);
    await vi.waitFor(() => expect(getDetail).toHaveBeenCalled());
    // Starts after `loadDetail`, so it has the later logical time. The rejection below then
    // belongs to an older request, and `WithheldPosts.merge` ignores it.
    await posts.load(Promise.resolve({ list: [listedPost] }));
    response.reject(new ConnectError('该动态不可见', Code.NotFound));
    await detailLoaded;
    expect(posts.visibility(POST)).toBe('ok');
  });
});

describe('a newly published post', () => {
  /** After this time, the API client has stopped retrying a failed request. */
  const RETRIES_MS = 2000;
  // Written by the signed-in user, which is what keeps `loadDetail` from withholding the post when
  // the server reports it missing.
  const published = makePostPublicInfo({ postId: 30, sourceId: 30, author: { userId: OWN_ID } });

  it.each([
    ['can’t be reloaded', failRequest],
    ['isn’t found by the server yet', failWithNotFound],
  ])('stays visible without an error message if it %s', async (_, getDetail) => {
    const { posts, toasts, calls, ui } = await createFilledStore({ getDetail });
    ui.hasJustTapped = true;
    posts.addPublished(published);
    await vi.advanceTimersByTimeAsync(RETRIES_MS);
    // Proves that the details were requested, so the empty `toasts` below can't just mean that
    // nothing was sent.
    expect(calls.at(-1)!.path).toContain('GetDetail');
    expect(toasts).toEqual([]);
    expect(posts.isAvailable(30)).toBe(true);
  });
});

describe('the relative time of a post (“5 minutes ago”)', () => {
  const recent = { ...content, releaseTime: '5分钟前' };
  const list = [
    makePostPublicInfo({ ...recent, postId: POST }),
    makePostPublicInfo({ ...recent, postId: FORWARD, forwardUser: { userId: FORWARDER_ID } }),
  ];
  const createRecentStore = () => createFilledStore({ getListByPublic: () => ({ list }) });

  const letTimePass = (ms: number) => {
    // The clock stands still at the shifted time until the test ends, when the real `Date.now` is
    // restored for the next test.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + ms);
    onTestFinished(() => now.mockRestore());
  };

  beforeEach(() => texts.use('zh'));

  it('stays up to date on the post and its forwarded copies', async () => {
    const { posts } = await createRecentStore();
    const shownTimes = () => ({
      post: relativeTimeText(posts.post(POST)!.releasedAt),
      forward: relativeTimeText(posts.entry(FORWARD)!.forward!.releasedAt),
    });
    expect(shownTimes()).toEqual({ post: '5分钟前', forward: '5分钟前' });
    // One day on top of the 5 minutes. Nothing is reloaded, so the new label has to come from the
    // stored `releasedAt`, not from the server's text.
    letTimePass(24 * 60 * 60_000);
    expect(shownTimes()).toEqual({ post: '1天前', forward: '1天前' });
  });

  it('doesn’t cause re-renders when the same posts load again', async () => {
    const { posts } = await createRecentStore();
    const { post, forward } = posts.entry(FORWARD)!;
    letTimePass(30_000);
    await posts.load(Promise.resolve({ list }));
    // The label still says 5 minutes although 30 seconds have passed, so a freshly computed time
    // would differ. `toBe` checks that the very same objects are kept, since new ones would notify
    // observers.
    expect(posts.entry(FORWARD)!.post).toBe(post);
    expect(posts.entry(FORWARD)!.forward).toBe(forward);
  });
});
