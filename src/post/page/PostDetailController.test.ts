import { Code, ConnectError, type ServiceImpl } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import {
  Comment as CommentService,
  Post as PostService,
  PostVisible,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { User, UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { ControllerLifecycle } from '@/app/navigation/ControllerLifecycle';
import { navigator } from '@/app/navigation/Navigator';
import { readFootprints } from '@/app/stores/footprints';
import { texts } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { startTestApp, type TestAppOptions } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { FastReply } from '../reply/FastReply';
import { PostDetailController } from './PostDetailController';

const author = { userId: 3, nickname: '南风' };
const guest = { userId: 5, nickname: '林屿' };
const refuse = () => {
  throw new ConnectError('现在不行', Code.Internal);
};

/** The items after a cursor; their ids fall. */
function pageOf<Item>(items: readonly Item[], idOf: (item: Item) => number, last: number, size: number) {
  const rest = items.filter((item) => !last || idOf(item) < last);
  const list = rest.slice(0, size);
  return { list, last: rest.length > size ? idOf(list.at(-1)!) : 0 };
}

const comments = Array.from({ length: 45 }, (_, index) => ({ commentId: 145 - index, author: guest }));
const replies = Array.from({ length: 13 }, (_, index) => ({ subCommentId: 213 - index, user: author }));
/** The newest comment has replies, of which two come along. */
const newest = { ...comments[0]!, subCount: replies.length, subList: replies.slice(0, 2) };

const commentService: Partial<ServiceImpl<typeof CommentService>> = {
  getCommentList: ({ last, size }) =>
    pageOf([newest, ...comments.slice(1)], ({ commentId }) => commentId, last, size),
  getCommentSubList: ({ last, size }) => pageOf(replies, ({ subCommentId }) => subCommentId, last, size),
  publish: () => ({ commentId: 300 }),
  deleteComment: () => ({}),
};

interface Visit extends TestAppOptions {
  postId?: number;
  commentId?: number;
  userId?: number;
  service?: typeof commentService;
  bans?: object[];
}

/** A user's phone on which a post with 58 comments and replies is opened. */
async function open({ postId = 10, commentId, userId = 7, service, bans = [], ...options }: Visit = {}) {
  const app = await startTestApp({
    replies: { profile: { userId, imUid: `quon-${userId}`, nickname: '小满' } },
    backEnd: (router) => {
      router.service(PostService, {
        getDetail: () => ({ sourceId: postId, author, content: '早', commentCount: 58 }),
      });
      router.service(CommentService, { ...commentService, ...service });
      router.service(User, { getBanInfoList: () => ({ list: bans }) });
    },
    ...options,
    preferences: { token: crypto.randomUUID(), ...options.preferences },
  });
  const page = new PostDetailController(app.services, { postId, commentId });
  const life = new ControllerLifecycle(page);
  life.mount(false);
  const ids = () => page.comments.list.items.map(({ id }) => id);
  const count = () => postStoreOf(app.services).post(postId)!.commentCount;
  const { comments, panel } = page;
  const { list } = comments;
  const comment = (index: number) => comments.comment(list.items[index]!);
  const replies = () => comments.repliesOf(list.items[0]!);
  return { ...app, comments, list, panel, page, life, ids, count, comment, replies };
}

async function visit(options?: Visit) {
  const opened = await open(options);
  await vi.waitFor(() => expect(opened.list.loaded).toBe(true));
  return opened;
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  void navigator.openLayer({ kind: 'page', view: () => null });
});
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.useRealTimers();
});

describe('comments', () => {
  it('have an answer that the user has given elsewhere, over their page', async () => {
    const answers: object[] = [];
    const { page, services, replies } = await visit({
      service: {
        getCommentList: () => ({ list: [{ ...comments[0]!, subCount: answers.length, subList: answers }] }),
        publish({ content }) {
          answers.push({ subCommentId: 300, content, user: { userId: 7 } });
          return { commentId: 300 };
        },
      },
    });
    void navigator.openLayer({ kind: 'page', view: () => null, props: { postId: 10 } });
    navigator.top!.controller('', () => page);
    const reply = new FastReply(services, 10, 145, () => {});
    reply.write('七点出发');
    await reply.send();
    await vi.waitFor(() => expect(replies()).toMatchObject([{ content: '七点出发' }]));
  });

  it('count on every card, also when one was answered in the list of news', async () => {
    const { services, count } = await visit();
    const reply = new FastReply(services, 10, 145, () => {});
    reply.write('七点出发');
    await reply.send();
    expect(count()).toBe(59);
  });

  it('arrive page by page without gaps or repeats, also after a page that failed', async () => {
    const getCommentList = vi.fn(commentService.getCommentList!);
    const { list, ids } = await visit({ service: { getCommentList } });
    getCommentList.mockImplementationOnce(refuse);
    await list.loadMore();
    expect(list.more).toBe('failed');
    await list.loadMore();
    await list.loadMore();
    expect(ids()).toEqual(comments.map((comment) => comment.commentId));
    expect(list.more).toBe('ended');
  });

  it('show more of their replies, and try again where that failed', async () => {
    const getCommentSubList = vi.fn(commentService.getCommentSubList!);
    const { list } = await visit({ service: { getCommentSubList } });
    const thread = list.items[0]!;
    await thread.loadMore();
    expect(thread.replies).toHaveLength(10);
    getCommentSubList.mockImplementationOnce(refuse);
    await thread.loadMore();
    expect([thread.replies.length, thread.hasMore]).toEqual([10, true]);
    await thread.loadMore();
    const allReplies = replies.map((reply) => reply.subCommentId);
    expect(thread.replies).toEqual(allReplies);
    expect(thread.hasMore).toBe(false);
    // Whoever comes back after hours finds open what he had opened.
    await list.refetchLoaded();
    expect(list.items[0]!.replies).toEqual(allReplies);
  });

  it.each([
    ['a comment of the second page', 120, 120],
    ['the comment above a reply', 212, 145],
    ['a reply that doesn’t come along', 201, 145],
    ['nothing that is further down', 101, undefined],
  ])('have what a notice named at the top for a moment: %s', async (_, commentId, top) => {
    const { page, ids, calls } = await visit({ commentId });
    await vi.waitFor(() => expect(ids().length > 20 || page.comments.highlightedId).toBeTruthy());
    await vi.waitFor(() => expect(page.comments.highlightedId).toBe(top && commentId));
    expect(ids()[0]).toBe(top ?? 145);
    expect(new Set(ids()).size).toBe(ids().length);
    await vi.advanceTimersByTimeAsync(2000);
    expect(page.comments.highlightedId).toBeUndefined();
    // Under a busy post they fill hundreds of pages.
    expect(calls.includes('GetCommentSubList')).toBe(commentId === 201);
  });

  it('have it there also when they could only be had later', async () => {
    const getCommentList = vi.fn(commentService.getCommentList!).mockImplementationOnce(refuse);
    const { list, ids } = await open({ commentId: 140, service: { getCommentList } });
    await vi.waitFor(() => expect(list.failed).toBe(true));
    await list.refresh();
    await vi.waitFor(() => expect(ids()[0]).toBe(140));
  });

  it('lead to the one that a notice named once their post is there', async () => {
    let answer = () => {};
    const asked = new Promise<void>((resolve) => {
      answer = resolve;
    });
    const { page, list } = await open({
      commentId: 140,
      backEnd: (router) => {
        router.service(PostService, { getDetail: () => asked.then(() => ({ sourceId: 10, author })) });
        router.service(CommentService, commentService);
      },
    });
    await vi.waitFor(() => expect(list.loaded).toBe(true));
    await vi.advanceTimersByTimeAsync(2000);
    answer();
    await vi.waitFor(() => expect(page.comments.highlightedId).toBe(140));
  });

  it('come together with a post that was lost with the same line, and as far as they had been read', async () => {
    let isAway = true;
    const { page, list } = await open({
      backEnd: (router) => {
        router.service(PostService, {
          getDetail: () => (isAway ? refuse() : { sourceId: 10, author }),
        });
        router.service(CommentService, {
          getCommentList: (request, context) =>
            isAway ? refuse() : commentService.getCommentList!(request, context),
        });
      },
    });
    const lost = () => vi.waitFor(() => expect([page.hasFailed, list.failed]).toEqual([true, true]));
    const comeBack = async () => {
      isAway = false;
      await page.loadDetail();
      await vi.waitFor(() => expect([list.failed, list.more]).toEqual([false, 'idle']));
    };
    await lost();
    await comeBack();
    expect(list.items).toHaveLength(20);
    await list.loadMore();
    isAway = true;
    await Promise.all([page.loadDetail(), list.refetchLoaded()]);
    await lost();
    await comeBack();
    expect(list.items).toHaveLength(40);
  });

  it('hold the answer to what was written here, once its notice leads back to the open page', async () => {
    const answers: object[] = [];
    const list = [{ commentId: 300, author: { userId: 7 }, subList: answers }, ...comments.slice(0, 3)];
    const { page, panel, list: shown } = await visit({ service: { getCommentList: () => ({ list }) } });
    await panel.open();
    panel.draft.input.append('早');
    await panel.send();
    answers.push({ subCommentId: 400, user: author, content: '你也早' });
    page.onReopen({ postId: 10, commentId: 400 });
    await vi.waitFor(() => expect(page.comments.highlightedId).toBe(400));
    expect(shown.items.map(({ id, replies }) => [id, replies.length])).toEqual([
      [300, 1],
      [145, 0],
      [144, 0],
      [143, 0],
    ]);
  });

  it('tell who likes the answer that was written here, once the notice leads back', async () => {
    const replies: object[] = [];
    const list = [{ ...comments[0], subCount: 1, subList: replies }];
    const {
      page,
      panel,
      comment,
      replies: shown,
    } = await visit({
      service: { getCommentList: () => ({ list }) },
    });
    await panel.open(comment(0));
    panel.draft.input.append('是的');
    await panel.send();
    replies.push({ subCommentId: 300, user: { userId: 7 }, content: '是的', likeCount: 1 });
    page.onReopen({ postId: 10, commentId: 300 });
    await vi.waitFor(() => expect(page.comments.highlightedId).toBe(300));
    expect(shown()).toMatchObject([{ id: 300, likeCount: 1 }]);
  });

  it('hold an answer further down also for somebody who has deleted one of his own above it', async () => {
    const said: object[] = replies.slice(0, 2);
    const {
      page,
      panel,
      comment,
      replies: shown,
    } = await visit({
      service: {
        deleteComment: () => ({}),
        getCommentList: () => ({
          list: [{ ...comments[0], subCount: said.length, subList: said.slice(0, 2) }],
        }),
        getCommentSubList: () => ({ list: said }),
      },
    });
    await panel.open(comment(0));
    panel.draft.input.append('是的');
    await panel.send();
    await page.comments.remove(shown()[0]!);
    said.push({ subCommentId: 400, user: author, content: '你也早' });
    page.onReopen({ postId: 10, commentId: 400 });
    await vi.waitFor(() => expect(page.comments.highlightedId).toBe(400));
  });

  it('tell when an answer was written here that is too far down to come along hours later', async () => {
    const { panel, list, comment, replies: shown } = await visit();
    await panel.open(comment(0));
    panel.draft.input.append('是的');
    await panel.send();
    const written = () => shown()[0];
    expect(written()).toMatchObject({ content: '是的', releaseTime: '刚刚' });
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5 * 3_600_000);
    await list.refetchLoaded();
    later.mockRestore();
    expect(written()).toMatchObject({ content: '是的', releaseTime: '5小时前' });
  });

  it('count less when one is deleted, with the replies that go along', async () => {
    const { comments: said, ids, count, comment, replies } = await visit();
    await said.remove(replies()[0]!);
    expect([replies().length, count()]).toEqual([1, 57]);
    await said.remove(comment(0));
    expect([ids()[0], count()]).toEqual([144, 44]);
  });

  it('offer more answers exactly as long as there are some, whatever the user writes or deletes among them', async () => {
    const said = replies.slice(0, 3);
    const thread = () => ({ ...comments[0]!, subCount: said.length, subList: said.slice(0, 2) });
    const opened = await visit({ service: { getCommentList: () => ({ list: [thread()] }) } });
    const { comments: open, list, panel, comment, replies: shown, count } = opened;
    const hasMore = () => list.items[0]!.hasMore;
    await open.remove(shown()[0]!);
    expect(hasMore()).toBe(true);

    said.splice(0, 1);
    await list.refetchLoaded();
    await panel.open(comment(0));
    panel.draft.input.append('是的');
    await panel.send();
    said.push({ subCommentId: 300, user: guest });
    await list.refetchLoaded();
    expect([shown().length, hasMore()]).toEqual([3, false]);

    // 58, one deleted and one written: these four leave together.
    await open.remove(comment(0));
    expect(count()).toBe(54);
  });

  it('lose a like again that the server refuses', async () => {
    const { comments: said, comment } = await visit({ service: { likeComment: refuse } });
    said.like(comment(0));
    expect(comment(0)).toMatchObject({ like: true, likeCount: 1 });
    await vi.advanceTimersByTimeAsync(2000);
    await vi.waitFor(() => expect(comment(0)).toMatchObject({ like: false, likeCount: 0 }));
  });

  it('leave when the server says to whoever likes or answers them that they are gone', async () => {
    let list = comments.slice(0, 5);
    const gone = () => {
      throw new ConnectError('该评论已删除', Code.NotFound);
    };
    const service = { getCommentList: () => ({ list }), likeComment: gone, publish: gone };
    const { comments: said, panel, ids, comment } = await visit({ commentId: 143, service });
    await vi.waitFor(() => expect(ids()[0]).toBe(143));
    list = list.filter(({ commentId }) => commentId !== 143);
    said.like(comment(0));
    await vi.advanceTimersByTimeAsync(2000);
    await vi.waitFor(() => expect(ids()).toEqual([145, 144, 142, 141]));

    list = list.slice(1);
    await panel.open(comment(0));
    panel.draft.input.append('是的');
    await panel.send();
    await vi.waitFor(() => expect(ids()).toEqual([144, 142, 141]));
  });

  it('can be liked right before their page or another one opens', async () => {
    const { comments: said, page, services, comment, replies } = await visit({ commentId: 201 });
    await vi.waitFor(() => expect(said.highlightedId).toBe(201));
    for (const liked of [comment(0), replies()[0]!]) said.like(liked);
    page.close();
    const { comments: next } = new PostDetailController(services, { postId: 10 });
    await next.start(201);
    const [thread] = next.list.items;
    for (const liked of [next.comment(thread!), next.repliesOf(thread!)[0]])
      expect(liked).toMatchObject({ like: true, likeCount: 1 });
  });

  it('can be liked and deleted while a fresh list takes the place of theirs', async () => {
    const { comments: said, list, ids, count, comment } = await visit();
    const [liked, deleted] = [comment(0), comment(1)];
    said.like(liked);
    await list.refresh();
    expect(comment(0)).toMatchObject({ like: true, likeCount: 1 });
    await said.remove(deleted);
    expect([ids().slice(0, 2), count()]).toEqual([[145, 143], 57]);
  });
});

it.each([
  ['first', 1],
  ['second', 2],
])('a list of which the %s page was still to come undoes no like and hides no reply', async (_, page) => {
  const getCommentList = vi.fn(commentService.getCommentList!);
  const likeComment = vi.fn(() => ({}));
  const opened = await visit({ service: { getCommentList, likeComment } });
  const { comments: said, list, panel, comment, replies } = opened;
  for (let read = 1; read < page; read++) {
    await list.loadMore();
    getCommentList.mockImplementationOnce(commentService.getCommentList!);
  }
  let answer: (() => void) | undefined;
  getCommentList.mockImplementationOnce(async (request, context) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return commentService.getCommentList!(request, context);
  });
  const renewed = list.refetchLoaded();
  await vi.waitFor(() => expect(answer).toBeDefined());
  const [thread] = list.items;
  said.like(comment(0));
  await panel.open(comment(0));
  panel.draft.input.append('是的');
  await panel.send();
  await vi.advanceTimersByTimeAsync(2000);
  await vi.waitFor(() => expect(likeComment).toHaveBeenCalled());
  answer!();
  await renewed;
  const [fresh] = list.items;
  expect(fresh).not.toBe(thread);
  expect([comment(0).like, replies()[0]!.content, said.replyCountOf(fresh!)]).toEqual([true, '是的', 14]);
});

it('a post for fans shows in full as soon as its reader follows the author', async () => {
  const posts = { content: '早', commentCount: 58, author };
  const followed = new Set<number>();
  const kept = { sourceId: 10, author, visible: PostVisible.ONLY_FOLLOWERS };
  const { page, services } = await visit({
    backEnd: (router) => {
      router.service(PostService, {
        getDetail: () => (followed.has(3) ? { ...kept, ...posts, isFollowing: true } : kept),
      });
      router.service(Relation, {
        follow: ({ sourceId }) => {
          followed.add(sourceId);
          return {};
        },
      });
      router.service(CommentService, {
        getCommentList: () => ({ list: followed.has(3) ? comments.slice(0, 3) : [] }),
      });
    },
  });
  await vi.waitFor(() => expect(page.visibility).toBe('postHidden'));
  void peopleOf(services).follow(3);
  await vi.waitFor(() => expect([page.post?.content, page.comments.list.items.length]).toEqual(['早', 3]));
});

it('a post is out of sight while its author is blocked, as when that is done on his page above it', async () => {
  const { page, services } = await visit();
  const block = (isBlocking: boolean) => peopleOf(services).patch({ userId: author.userId, isBlocking });
  const seen = [true, false].map((isBlocking) => {
    block(isBlocking);
    return page.visibility;
  });
  expect(seen).toEqual(['postGone', 'ok']);
});

it('a post that was opened while its author was blocked shows once he is unblocked on his page', async () => {
  let isBlocked = false;
  const { page, services } = await visit({
    backEnd: (router) => {
      router.service(PostService, {
        getDetail() {
          if (isBlocked) throw new ConnectError('该动态不可见', Code.NotFound);
          return { sourceId: 10, author, content: '早' };
        },
      });
      router.service(CommentService, commentService);
    },
  });
  await vi.waitFor(() => expect(page.post?.content).toBe('早'));
  const block = (isBlocking: boolean) => {
    isBlocked = isBlocking;
    peopleOf(services).patch({ userId: author.userId, isBlocking });
  };
  block(true);
  // As a link does that leads here again.
  await page.loadDetail();
  block(false);
  expect(page.visibility).toBe('postGone');
  await vi.waitFor(() => expect(page.visibility).toBe('ok'));
});

it('an open post tells after hours away what was said meanwhile, and its times anew, as in another language', async () => {
  let hours = 3;
  const releaseTime = () => (texts.language === 'en' ? `${hours} hr ago` : `${hours}小时前`);
  const said = [{ commentId: 1, author: guest }];
  const backEnd: Visit['backEnd'] = (router) => {
    router.service(PostService, {
      getDetail: () => ({ sourceId: 10, author, releaseTime: releaseTime() }),
    });
    router.service(CommentService, {
      getCommentList: () => ({ list: said.map((comment) => ({ ...comment, releaseTime: releaseTime() })) }),
    });
  };
  const { page, list, comments, enterState } = await visit({ backEnd });
  const times = () => [
    relativeTimeText(page.post?.releasedAt ?? ''),
    ...list.items.map((one) => comments.comment(one).releaseTime),
  ];
  await vi.waitFor(() => expect(times()).toEqual(['3小时前', '3小时前']));
  said.unshift({ commentId: 2, author: guest });
  hours = 12;
  enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 9 * 60 * 60_000);
  onTestFinished(() => now.mockRestore());
  enterState('resumed');
  await vi.waitFor(() => expect(times()).toEqual(['12小时前', '12小时前', '12小时前']));
  await texts.use('en');
  onTestFinished(() => texts.use('zh'));
  await vi.waitFor(() => expect(times()).toEqual(['12 hr ago', '12 hr ago', '12 hr ago']));
});

it('a post that was taken back leaves the footprints once the phone knows', async () => {
  let answer: () => object = () => ({ sourceId: 10, author, content: '早' });
  const backEnd: Visit['backEnd'] = (router) => {
    router.service(PostService, { getDetail: () => answer() });
    router.service(CommentService, commentService);
  };
  const { page, services } = await visit({ backEnd });
  const opened = async () => (await readFootprints(services, 'post')).map(({ content }) => content);
  await vi.waitFor(async () => expect(await opened()).toEqual(['早']));
  answer = () => ({ sourceId: 10, author, visible: PostVisible.PRIVATE });
  await page.loadDetail();
  await vi.waitFor(async () => expect(await opened()).toEqual([]));
});

describe('a new comment', () => {
  it('stands at the top once the server has it, with those whom it still names', async () => {
    const publish = vi.fn(commentService.publish!);
    const opened = await visit({ service: { publish } });
    const { panel, count, ids, tables, list, comments: said } = opened;
    await panel.open();
    panel.draft.input.addMention({ nickname: '阿 澈', userId: 8 });
    panel.draft.input.addMention(guest);
    panel.draft.input.deleteBackward();
    panel.draft.input.append('早');
    await panel.send();
    expect(publish.mock.calls[0]![0]).toMatchObject({ content: '@阿 澈 早', mentions: { '阿 澈': 8 } });
    expect([ids()[0], count(), panel.isOpen, panel.draft.input.text]).toEqual([300, 59, false, '']);
    expect(await tables.preferences.keys()).not.toContain('7_comment_draft_10');

    const thread = list.items[1]!;
    await panel.open(said.repliesOf(thread)[1]);
    panel.draft.input.append('是的');
    await panel.send();
    expect(publish.mock.calls[1]![0]).toMatchObject({ replyId: 212 });
    expect(said.repliesOf(thread)[0]).toMatchObject({ id: 300, content: '是的', replyTo: author });
    expect([said.replyCountOf(thread), count()]).toEqual([14, 60]);
  });

  it('answers whom it was begun for, also when it is taken up again at the foot of the page, or on a later visit', async () => {
    const publish = vi.fn(commentService.publish!);
    const begin = async (text: string) => {
      const { panel, comment, services } = await visit({ service: { publish } });
      await panel.open(comment(1));
      panel.draft.input.append(text);
      panel.hide();
      return { panel, stored: services.store.getString('7_comment_draft_10') };
    };
    const goOn = async (panel: Awaited<ReturnType<typeof begin>>['panel']) => {
      await panel.open();
      panel.draft.input.append('的');
      await panel.send();
      return publish.mock.lastCall![0];
    };
    const { panel, stored } = await begin('是');
    expect(await goOn(panel)).toMatchObject({ content: '是的', replyId: 144 });
    const later = await visit({ service: { publish }, preferences: { '7_comment_draft_10': stored } });
    expect(await goOn(later.panel)).toMatchObject({ content: '是的', replyId: 144 });

    const { panel: given } = await begin('不');
    await given.open();
    given.draft.input.deleteBackward();
    expect(await goOn(given)).toMatchObject({ content: '的', replyId: 0 });
  });

  it('is for whom it was begun also after a tap on another comment by mistake', async () => {
    const publish = vi.fn((_: { content: string }) => refuse());
    const { panel, comment } = await visit({ service: { publish } });
    const send = async () => {
      await panel.send();
      return publish.mock.lastCall![0];
    };
    await panel.open();
    panel.draft.input.append('好看');
    panel.hide();
    await panel.open(comment(1));
    panel.hide();
    await panel.open();
    expect(await send()).toMatchObject({ content: '好看', replyId: 0 });
    panel.hide();

    // Sent to somebody, it was no mistake.
    await panel.open(comment(1));
    await send();
    panel.hide();
    await panel.open();
    expect(await send()).toMatchObject({ content: '好看', replyId: 144 });
  });

  it('is for whom it was begun also when a notice leads away from a comment that was tapped by mistake', async () => {
    const { panel, comment, services, life } = await visit();
    await panel.open();
    panel.draft.input.append('好看');
    panel.hide();
    await panel.open(comment(1));
    life.end();
    const stored = services.store.readJson('7_comment_draft_10', {});
    expect(stored).toMatchObject({ text: '好看' });
    expect(stored).not.toHaveProperty('answered');
  });

  it('is for the post once the one that it was to answer is gone, also when that was found out on an earlier visit', async () => {
    const publish = vi.fn(({ replyId }: { replyId: number }) => {
      if (replyId) throw new ConnectError('该评论已删除', Code.NotFound);
      return { commentId: 300 };
    });
    const { panel, ids, comment, services } = await visit({ service: { publish } });
    await panel.open(comment(1));
    panel.draft.input.append('是的');
    await panel.send();
    expect([overlay.toast?.text, ids().includes(144)]).toEqual(['该评论已删除', false]);
    expect([panel.draft.input.text, panel.recipientName]).toEqual(['是的', author.nickname]);

    const stored = services.store.getString('7_comment_draft_10');
    const later = await visit({ service: { publish }, preferences: { '7_comment_draft_10': stored } });
    await later.panel.open();
    await later.panel.send();
    expect([later.ids()[0], later.panel.draft.isEmpty]).toEqual([300, true]);

    const finish = vi.fn();
    const reply = new FastReply(services, 10, 143, finish);
    reply.ready();
    reply.write('是的');
    await reply.send();
    expect([reply.text, finish.mock.calls.length]).toEqual(['是的', 0]);
    await reply.send();
    expect(finish).toHaveBeenCalledOnce();
  });

  it('is sent when only the nickname of a mentioned user contains a blocked word', async () => {
    const publish = vi.fn(commentService.publish!);
    const { panel } = await visit({ service: { publish } });
    await panel.open();
    panel.draft.input.addMention({ nickname: 'Subway12', userId: 8 });
    panel.draft.input.append('早');
    await panel.send();
    expect(publish.mock.calls[0]![0]).toMatchObject({ content: '@Subway12 早', mentions: { Subway12: 8 } });
  });

  it.each([
    ['the server refuses it', '早上好', () => overlay.toast?.text === '现在不行'],
    ['it holds a blocked word', '加我 QQ', () => navigator.top?.kind === 'dialog'],
    ['its writer is banned meanwhile', '早上好', () => navigator.top?.kind === 'dialog'],
  ])('stays with its writer when %s', async (reason, text, isTold) => {
    const bans: object[] = [];
    const { panel, services, count } = await visit({ bans, service: { publish: refuse } });
    await panel.open();
    panel.draft.input.append(text);
    if (reason.includes('banned')) bans.push({ banType: UserBanType.BAN_COMMENT, isBan: true });
    // The list of bans is asked for once in 3 s.
    await vi.advanceTimersByTimeAsync(3000);
    await services.bans.refresh();
    await vi.advanceTimersByTimeAsync(3000);
    void panel.send();
    await vi.waitFor(() => expect(isTold()).toBe(true));
    expect([panel.isOpen, panel.draft.input.text, count()]).toEqual([true, text, 58]);
  });

  it('stands there once when the server took it and never said so, and what was typed since stays', async () => {
    const kept = [{ commentId: 145, author: guest, content: '早' }];
    const publish = () => {
      kept.unshift({ commentId: 300, author: { userId: 7, nickname: '小满' }, content: '早' });
      return new Promise<object>(() => {});
    };
    const { panel, ids, count } = await visit({
      service: { publish, getCommentList: () => ({ list: kept }) },
    });
    await panel.open();
    panel.draft.input.append('早');
    const sent = panel.send();
    await vi.waitFor(() => expect(kept).toHaveLength(2));
    panel.draft.input.append('还有');
    await vi.advanceTimersByTimeAsync(10_000);
    await sent;
    expect([ids(), count(), panel.draft.input.text, panel.isOpen]).toEqual([[300, 145], 59, '还有', true]);
  });

  it('stands beside what its writer corrected because no answer had come', async () => {
    const said = [{ commentId: 145, author: guest, content: '早' }];
    let isAway = false;
    const lose = () => {
      throw new ConnectError('', Code.Unavailable);
    };
    const publish = ({ content }: { content: string }) => {
      said.unshift({ commentId: 300 + said.length, author: { userId: 7, nickname: '小满' }, content });
      return isAway ? lose() : { commentId: said[0]!.commentId };
    };
    const getCommentList = () => (isAway ? lose() : { list: said });
    const { panel, list, comments } = await visit({ service: { publish, getCommentList } });
    await panel.open();
    panel.draft.input.append('早按');
    isAway = true;
    const sent = panel.send();
    await vi.advanceTimersByTimeAsync(10_000);
    await sent;
    isAway = false;
    panel.draft.input.reset('早安');
    await panel.send();
    const contents = () => list.items.map((one) => comments.comment(one).content);
    await vi.waitFor(() => expect(contents()).toEqual(['早安', '早按', '早']));
  });

  it('is there at once on the next visit, however slow the line is then', async () => {
    const there = [{ commentId: 145, author: guest, content: '早' }];
    const publish = () => {
      there.unshift({ commentId: 300, author: { userId: 7, nickname: '小满' }, content: '早' });
      return { commentId: 300 };
    };
    const getCommentList = vi.fn(async (): Promise<object> => ({ list: there }));
    const { panel, page, services } = await visit({ service: { publish, getCommentList } });
    await panel.open();
    panel.draft.input.append('早');
    await panel.send();
    await vi.waitFor(() => expect(getCommentList).toHaveBeenCalledTimes(2));
    // Its answer is on its way to the phone.
    await vi.advanceTimersByTimeAsync(100);
    page.close();
    getCommentList.mockImplementation(() => new Promise(() => {}));
    const { list } = new PostDetailController(services, { postId: 10 }).comments;
    void list.start();
    await vi.waitFor(() => expect(list.items.map(({ id }) => id)).toEqual([300, 145]));
  });

  it('isn’t sent without its picture', async () => {
    const { panel, services, calls } = await visit();
    await panel.open();
    panel.draft.input.append('看');
    panel.draft.attachImage(await services.device.files.add(new Blob(['no picture'])));
    await panel.send();
    expect(calls).not.toContain('publish');
    expect([panel.draft.input.text, panel.draft.image !== undefined, overlay.toast !== undefined]).toEqual([
      '看',
      true,
      true,
    ]);
  });

  it('waits as a draft under its own post, for its own writer', async () => {
    const first = await visit();
    await first.panel.open();
    first.panel.draft.input.addMention(guest);
    first.panel.draft.attachImage(await first.services.device.files.add(new Blob(['a picture'])));
    first.page.close();
    const stored = first.services.store.getString('7_comment_draft_10');
    const draftOf = async (options: Visit) => {
      const { panel } = await visit({ ...options, preferences: { '7_comment_draft_10': stored } });
      return [panel.draft.input.text, panel.draft.input.mentions, panel.draft.image];
    };
    // The picture has left the phone meanwhile.
    expect(await draftOf({})).toEqual(['@林屿 ', { 林屿: 5 }, undefined]);
    expect(await draftOf({ postId: 11 })).toEqual(['', {}, undefined]);
    expect(await draftOf({ userId: 8 })).toEqual(['', {}, undefined]);
  });

  it('asks for a person when an at sign is typed', async () => {
    const { panel } = await visit();
    await panel.open();
    panel.draft.input.append('早 ');
    panel.draft.input.append('@');
    expect(panel.draft.input.text).toBe('早 ');
    navigator.close(undefined, guest);
    await vi.waitFor(() => expect(panel.draft.input.text).toBe('早 @林屿 '));
  });
});
