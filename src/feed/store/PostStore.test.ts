import { Code, ConnectError, type ServiceImpl } from '@connectrpc/connect';
import { autorun } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { FeedPost } from '@/api/client/feed';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { Post as PostService, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { texts } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { People } from '@/people/People';
import { makePostList } from './makePostList';
import { PostStore } from './PostStore';
import { WithheldPosts } from './WithheldPosts';

const author = { userId: 3, nickname: '南风' };
const shown = { sourceId: 10, author, content: '早', likeCount: 4, forwardCount: 3 };
const original = makePostPublicInfo({ postId: 10, ...shown });
const forward = makePostPublicInfo({ postId: 20, ...shown, forwardUser: { userId: 5 } });
const other = makePostPublicInfo({ postId: 11, sourceId: 11, author, content: '晚' });

const failRequest = () => {
  throw new ConnectError('不行', Code.Internal);
};

/** Creates a store that has loaded a list of a post, a forward of it, and another post by the same author. */
async function createFilledStore(
  service: Partial<ServiceImpl<typeof PostService>> = {},
  withheld?: WithheldPosts,
) {
  const api = fakeApi((router) => {
    router.service(PostService, {
      getListByPublic: () => ({ list: [original, forward, other] }),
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

const likeStateOf = (posts: PostStore, postId: number) => {
  const { like, likeCount } = posts.entry(postId)!.post;
  return [like, likeCount];
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

it("only public posts and the user's own posts are shown from the cache", () => {
  const posts = new PostStore(new People({ userId: 7 }));
  const forFans = makePostPublicInfo({ ...other, postId: 12, visible: PostVisible.ONLY_FOLLOWERS });
  const own = makePostPublicInfo({ postId: 13, visible: PostVisible.PRIVATE, author: { userId: 7 } });
  expect(posts.addCached([other, forFans, own]).map(({ postId }) => postId)).toEqual([11, 13]);
});

it('a cached forward does not overwrite newer data of the forwarded post', async () => {
  const { posts } = await createFilledStore();
  posts.addCached([makePostPublicInfo({ ...forward, postId: 21, likeCount: 1, content: '早安' })]);
  expect(posts.entry(21)!.post).toMatchObject({ content: '早', likeCount: 4 });
});

describe('a like', () => {
  it('immediately updates the post and its forwards, without re-rendering other posts', async () => {
    const { posts } = await createFilledStore();
    const rendered: number[] = [];
    for (const postId of [10, 20, 11]) autorun(() => posts.entry(postId) && rendered.push(postId));
    rendered.length = 0;
    posts.like(10, true);
    expect(rendered).toEqual([10, 20]);
    expect([likeStateOf(posts, 10), likeStateOf(posts, 20)]).toEqual([
      [true, 5],
      [true, 5],
    ]);
  });

  it('is rolled back on the post and its forwards if the server refuses it', async () => {
    const { posts, toasts } = await createFilledStore({ likePost: failRequest });
    posts.like(10, true);
    await vi.advanceTimersByTimeAsync(2000);
    expect(likeStateOf(posts, 20)).toEqual([false, 4]);
    expect(toasts).toEqual(['不行']);
  });

  it('is not overwritten by a list that was requested before the server knew about the like', async () => {
    const { posts, list } = await createFilledStore();
    posts.like(10, true);
    await list.refresh();
    expect(likeStateOf(posts, 10)).toEqual([true, 5]);

    let respond = () => {};
    const slowResponse = new Promise<{ list: (typeof original)[] }>((resolve) => {
      respond = () => resolve({ list: [original] });
    });
    const loaded = posts.load(slowResponse);
    await vi.advanceTimersByTimeAsync(2000);
    respond();
    await loaded;
    expect(likeStateOf(posts, 10)).toEqual([true, 5]);

    // A list that is requested after the like was sent does overwrite it.
    await list.refresh();
    expect(likeStateOf(posts, 10)).toEqual([false, 4]);
  });
});

it('posts of an author whose account was unavailable reappear when a list contains them again', async () => {
  const { posts, list } = await createFilledStore();
  posts.people.merge({ userId: 3, isUnavailable: true });
  expect(list.items).toEqual([]);
  await list.refresh();
  expect(list.items).toEqual([10, 20, 11]);
});

describe('a deleted post', () => {
  it('disappears from all lists together with its forwards, and stays away after a refresh', async () => {
    const { posts, list } = await createFilledStore();
    expect(list.items).toEqual([10, 20, 11]);
    void posts.delete(10);
    expect(list.items).toEqual([11]);
    await list.refresh();
    expect(list.items).toEqual([11]);
  });

  it('stays deleted on its own page if the page loads the post before the server has processed the deletion', async () => {
    const { posts } = await createFilledStore({
      deletePost: () => new Promise(() => {}),
      getDetail: () => ({ sourceId: 10, author, content: '早' }),
    });
    void posts.delete(10);
    await posts.loadDetail(10);
    expect(posts.post(10)!.status).toBe(PostStatus.RECYCLED_BY_AUTHOR);
  });

  it('keeps its author for the forwards that are still shown, although the server sends only its status', async () => {
    const status = PostStatus.RECYCLED_BY_AUTHOR;
    const { posts } = await createFilledStore({ getDetail: () => ({ sourceId: 10, status }) });
    await posts.loadDetail(10);
    expect(posts.entry(20)!.post).toMatchObject({ status, authorId: author.userId });
  });

  it('remains in lists if only its forward was deleted, which lowers its number of forwards once', async () => {
    const { posts, list } = await createFilledStore();
    void posts.delete(20);
    void posts.delete(20);
    expect(list.items).toEqual([10, 11]);
    expect(posts.post(10)!.forwardCount).toBe(2);
  });
});

it('a post that the server no longer finds stays hidden after a restart, until the server sends it again', async () => {
  const throwNotFound = () => {
    throw new ConnectError('该动态已删除或不可见', Code.NotFound);
  };
  const storage = {
    initialValue: [],
    save(value: never[]) {
      this.initialValue = value;
    },
    removeCopies: vi.fn(),
  };
  const { posts, toasts } = await createFilledStore({ getDetail: throwNotFound }, new WithheldPosts(storage));
  await posts.loadDetail(10);
  expect([10, 20, 11].map((postId) => posts.visibility(postId))).toEqual(['postGone', 'postGone', 'ok']);
  expect(storage.removeCopies).toHaveBeenCalledWith(10);
  expect(toasts).toEqual([]);

  const next = new PostStore(new People({ userId: 7 }), undefined, new WithheldPosts(storage));
  const cached = next.addCached([original, forward, other]);
  expect(cached.map(({ postId }) => postId)).toEqual([11]);
  await next.load(Promise.resolve({ list: [original] }));
  expect(next.isShown(10)).toBe(true);
});

it('a "not found" response does not hide a post that a later request has returned', async () => {
  const requests: ((error: Error) => void)[] = [];
  const { posts } = await createFilledStore({
    getDetail: () => new Promise((_, reject) => requests.push(reject)),
  });
  const detailLoaded = posts.loadDetail(10);
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  await posts.load(Promise.resolve({ list: [original] }));
  requests[0]!(new ConnectError('该动态不可见', Code.NotFound));
  await detailLoaded;
  expect(posts.visibility(10)).toBe('ok');
});

it('the relative times of posts and forwards advance without a new response', async () => {
  await texts.use('zh');
  const recent = { ...shown, releaseTime: '5分钟前' };
  const entries = [{ postId: 10 }, { postId: 20, forwardUser: { userId: 5 } }];
  const list = entries.map((entry) => makePostPublicInfo({ ...recent, ...entry }));
  const { posts } = await createFilledStore({ getListByPublic: () => ({ list }) });
  const times = () =>
    [posts.post(10)!, posts.entry(20)!.forward!].map(({ releasedAt }) => relativeTimeText(releasedAt));
  expect(times()).toEqual(['5分钟前', '5分钟前']);
  const now = vi.spyOn(Date, 'now');
  onTestFinished(() => now.mockRestore());

  // The same response within a minute changes no entry, so that no card re-renders.
  const before = [posts.entry(10), posts.entry(20)];
  now.mockReturnValue(Date.now() + 30_000);
  await posts.load(Promise.resolve({ list }));
  expect([posts.entry(10), posts.entry(20)]).toEqual(before);

  now.mockReturnValue(Date.now() + 24 * 60 * 60_000);
  expect(times()).toEqual(['1天前', '1天前']);
});

describe('a list of posts', () => {
  it('begins with the posts and forwards that the user has just published, each of them once', async () => {
    const { posts, toasts } = await createFilledStore({ getDetail: failRequest });
    const mine = makePostPublicInfo({ postId: 30, sourceId: 30, author: { userId: 7 }, content: '我的' });
    let listed = [original];
    const list = makePostList(posts, {
      load: async () => ({ last: 0, list: listed }),
      includesPublished: () => true,
    });
    await list.refresh();
    posts.addPublished(mine);
    posts.addForward({ postId: 31, sourceId: 11, forwarderId: 7, releasedAt: '' });
    expect(list.items).toEqual([31, 30, 10]);
    expect([posts.entry(30)!.post.content, posts.entry(31)!.post.content]).toEqual(['我的', '晚']);
    listed = [mine, original];
    const another = makePostList(posts, {
      load: async () => ({ last: 0, list: listed }),
      includesPublished: () => true,
    });
    const loaded = another.refresh();
    posts.addPublished(mine);
    await loaded;
    expect(another.items).toEqual([30, 10]);
    // The failed requests for the new posts' details show no errors.
    await vi.advanceTimersByTimeAsync(1000);
    expect(toasts).toEqual([]);
  });

  it('continues after an empty page, shows the posts of the last page, and shows no post twice', async () => {
    const pages: Record<number, { last: number; list: (typeof original)[] }> = {
      0: { last: 9, list: [original] },
      9: { last: 8, list: [] },
      8: { last: 0, list: [original, other] },
    };
    const { list } = await createFilledStore({ getListByPublic: ({ last }) => pages[last]! });
    await list.loadMore();
    expect(list).toMatchObject({ items: [10, 11], more: 'ended' });
  });
});
