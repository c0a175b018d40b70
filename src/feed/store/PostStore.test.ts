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

const refuse = () => {
  throw new ConnectError('不行', Code.Internal);
};

/** A store that has read one list: a post, somebody's forward of it, and another post of the same author. */
async function filledStore(service: Partial<ServiceImpl<typeof PostService>> = {}, withheld?: WithheldPosts) {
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

const like = (posts: PostStore, postId: number) => {
  const { like, likeCount } = posts.entry(postId)!.post;
  return [like, likeCount];
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

it('shows from the phone only what is for everybody: whoever was a fan may be none any more', () => {
  const posts = new PostStore(new People({ userId: 7 }));
  const forFans = makePostPublicInfo({ ...other, postId: 12, visible: PostVisible.ONLY_FOLLOWERS });
  const own = makePostPublicInfo({ postId: 13, visible: PostVisible.PRIVATE, author: { userId: 7 } });
  expect(posts.addCached([other, forFans, own]).map(({ postId }) => postId)).toEqual([11, 13]);
});

it('a post gets no older by what the phone kept, as by a forward of it from before', async () => {
  const { posts } = await filledStore();
  posts.addCached([makePostPublicInfo({ ...forward, postId: 21, likeCount: 1, content: '早安' })]);
  expect(posts.entry(21)!.post).toMatchObject({ content: '早', likeCount: 4 });
});

describe('a like', () => {
  it('shows at once on the post and on forwards of it, and draws nothing else anew', async () => {
    const { posts } = await filledStore();
    const drawn: number[] = [];
    for (const postId of [10, 20, 11]) autorun(() => posts.entry(postId) && drawn.push(postId));
    drawn.length = 0;
    posts.like(10, true);
    expect(drawn).toEqual([10, 20]);
    expect([like(posts, 10), like(posts, 20)]).toEqual([
      [true, 5],
      [true, 5],
    ]);
  });

  it('is taken back everywhere when the server refuses it', async () => {
    const { posts, toasts } = await filledStore({ likePost: refuse });
    posts.like(10, true);
    await vi.advanceTimersByTimeAsync(2000);
    expect(like(posts, 20)).toEqual([false, 4]);
    expect(toasts).toEqual(['不行']);
  });

  it('outlives a list that was asked for before the server knew of it', async () => {
    const { posts, list } = await filledStore();
    posts.like(10, true);
    await list.refresh();
    expect(like(posts, 10)).toEqual([true, 5]);

    let answer = () => {};
    const slow = new Promise<{ list: (typeof original)[] }>((resolve) => {
      answer = () => resolve({ list: [original] });
    });
    const late = posts.load(slow);
    await vi.advanceTimersByTimeAsync(2000);
    answer();
    await late;
    expect(like(posts, 10)).toEqual([true, 5]);

    // Whoever asks now hears the newest.
    await list.refresh();
    expect(like(posts, 10)).toEqual([false, 4]);
  });
});

it('whoever could not be visited for a while is back with his posts as soon as a list names them', async () => {
  const { posts, list } = await filledStore();
  posts.people.merge({ userId: 3, isShut: true });
  expect(list.items).toEqual([]);
  await list.refresh();
  expect(list.items).toEqual([10, 20, 11]);
});

describe('a deleted post', () => {
  it('leaves every list with all its forwards, and a late reply does not bring it back', async () => {
    const { posts, list } = await filledStore();
    expect(list.items).toEqual([10, 20, 11]);
    void posts.delete(10);
    expect(list.items).toEqual([11]);
    await list.refresh();
    expect(list.items).toEqual([11]);
  });

  it('is gone on its own page, too, also when that asks before the server has heard', async () => {
    const { posts } = await filledStore({
      deletePost: () => new Promise(() => {}),
      getDetail: () => ({ sourceId: 10, author, content: '早' }),
    });
    void posts.delete(10);
    await posts.loadDetail(10);
    expect(posts.post(10)!.status).toBe(PostStatus.RECYCLED_BY_AUTHOR);
  });

  it('of somebody else keeps its author where it still stands, though the server tells nothing more', async () => {
    const status = PostStatus.RECYCLED_BY_AUTHOR;
    const { posts } = await filledStore({ getDetail: () => ({ sourceId: 10, status }) });
    await posts.loadDetail(10);
    expect(posts.entry(20)!.post).toMatchObject({ status, authorId: author.userId });
  });

  it('stays when only a forward of it was deleted, and counts that no more', async () => {
    const { posts, list } = await filledStore();
    void posts.delete(20);
    void posts.delete(20);
    expect(list.items).toEqual([10, 11]);
    expect(posts.post(10)!.forwardCount).toBe(2);
  });
});

it('a post that the server shows no more is gone everywhere, also in the next run, until the server shows it again', async () => {
  const gone = () => {
    throw new ConnectError('该动态已删除或不可见', Code.NotFound);
  };
  const memory = {
    initialValue: [],
    save(value: never[]) {
      this.initialValue = value;
    },
    forget: vi.fn(),
  };
  const { posts, toasts } = await filledStore({ getDetail: gone }, new WithheldPosts(memory));
  await posts.loadDetail(10);
  expect([10, 20, 11].map((postId) => posts.visibility(postId))).toEqual(['postGone', 'postGone', 'ok']);
  expect(memory.forget).toHaveBeenCalledWith(10);
  expect(toasts).toEqual([]);

  const next = new PostStore(new People({ userId: 7 }), undefined, new WithheldPosts(memory));
  const cached = next.addCached([original, forward, other]);
  expect(cached.map(({ postId }) => postId)).toEqual([11]);
  await next.load(Promise.resolve({ list: [original] }));
  expect(next.isShown(10)).toBe(true);
});

it('a late answer from before a post could be seen does not hide it', async () => {
  const requests: ((error: Error) => void)[] = [];
  const { posts } = await filledStore({ getDetail: () => new Promise((_, reject) => requests.push(reject)) });
  const late = posts.loadDetail(10);
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  await posts.load(Promise.resolve({ list: [original] }));
  requests[0]!(new ConnectError('该动态不可见', Code.NotFound));
  await late;
  expect(posts.visibility(10)).toBe('ok');
});

it('a post and a forward that nobody has asked for again are a day older a day later', async () => {
  await texts.use('zh');
  const told = { ...shown, releaseTime: '5分钟前' };
  const entries = [{ postId: 10 }, { postId: 20, forwardUser: { userId: 5 } }];
  const list = entries.map((entry) => makePostPublicInfo({ ...told, ...entry }));
  const { posts } = await filledStore({ getListByPublic: () => ({ list }) });
  const times = () =>
    [posts.post(10)!, posts.entry(20)!.forward!].map(({ releasedAt }) => relativeTimeText(releasedAt));
  expect(times()).toEqual(['5分钟前', '5分钟前']);
  const now = vi.spyOn(Date, 'now');
  onTestFinished(() => now.mockRestore());

  // Who asks again within the minute hears nothing new, and nothing is drawn.
  const before = [posts.entry(10), posts.entry(20)];
  now.mockReturnValue(Date.now() + 30_000);
  await posts.load(Promise.resolve({ list }));
  expect([posts.entry(10), posts.entry(20)]).toEqual(before);

  now.mockReturnValue(Date.now() + 24 * 60 * 60_000);
  expect(times()).toEqual(['1天前', '1天前']);
});

describe('a list of posts', () => {
  it('begins with the user’s new posts and forwards, each once, though nothing more is heard of them', async () => {
    const { posts, toasts } = await filledStore({ getDetail: refuse });
    const mine = makePostPublicInfo({ postId: 30, sourceId: 30, author: { userId: 7 }, content: '我的' });
    let answer = [original];
    const list = makePostList(posts, { load: async () => ({ last: 0, list: answer }), takes: () => true });
    await list.refresh();
    posts.addPublished(mine);
    posts.addForward({ postId: 31, sourceId: 11, forwarderId: 7, releasedAt: '' });
    expect(list.items).toEqual([31, 30, 10]);
    expect([posts.entry(30)!.post.content, posts.entry(31)!.post.content]).toEqual(['我的', '晚']);
    answer = [mine, original];
    const another = makePostList(posts, { load: async () => ({ last: 0, list: answer }), takes: () => true });
    const loaded = another.refresh();
    posts.addPublished(mine);
    await loaded;
    expect(another.items).toEqual([30, 10]);
    // Their author has read that they are published, and reads nothing else.
    await vi.advanceTimersByTimeAsync(1000);
    expect(toasts).toEqual([]);
  });

  it('goes on over an empty stretch, keeps a last page that comes with the end, and shows no post twice', async () => {
    const pages: Record<number, { last: number; list: (typeof original)[] }> = {
      0: { last: 9, list: [original] },
      9: { last: 8, list: [] },
      8: { last: 0, list: [original, other] },
    };
    const { list } = await filledStore({ getListByPublic: ({ last }) => pages[last]! });
    await list.loadMore();
    expect(list).toMatchObject({ items: [10, 11], more: 'ended' });
  });
});
