import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  Comment as CommentService,
  Post as PostService,
  PostVisible,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { readFootprints } from '@/app/stores/footprints';
import { texts } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { peopleOf } from '@/people/People';
import {
  author,
  commentInfos,
  commentService,
  guest,
  openLoadedPost,
  setUpPostTests,
  type TestPostOptions,
} from '../openTestPost';

setUpPostTests();

it('a post for followers and its comments load as soon as the user follows the author', async () => {
  const followedIds = new Set<number>();
  const restricted = { sourceId: 10, author, visible: PostVisible.ONLY_FOLLOWERS };
  const complete = { ...restricted, content: '早', commentCount: 58, isFollowing: true };
  const { page, list, services } = await openLoadedPost({
    backEnd: (router) => {
      router.service(PostService, { getDetail: () => (followedIds.has(3) ? complete : restricted) });
      router.service(Relation, {
        follow: ({ sourceId }) => {
          followedIds.add(sourceId);
          return {};
        },
      });
      router.service(CommentService, {
        getCommentList: () => ({ list: followedIds.has(3) ? commentInfos.slice(0, 3) : [] }),
      });
    },
  });
  await vi.waitFor(() => expect(page.visibility).toBe('postHidden'));
  void peopleOf(services).follow(3);
  await vi.waitFor(() => expect([page.post?.content, list.items.length]).toEqual(['早', 3]));
});

it('a post is hidden while the user blocks its author', async () => {
  const { page, services } = await openLoadedPost();
  const setBlocking = (isBlocking: boolean) =>
    peopleOf(services).patch({ userId: author.userId, isBlocking });
  setBlocking(true);
  expect(page.visibility).toBe('postGone');
  setBlocking(false);
  expect(page.visibility).toBe('ok');
});

it('a post that the server hid because of a block is loaded again when the user unblocks its author', async () => {
  let isBlocked = false;
  const { page, services } = await openLoadedPost({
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
  const setBlocking = (isBlocking: boolean) => {
    isBlocked = isBlocking;
    peopleOf(services).patch({ userId: author.userId, isBlocking });
  };
  setBlocking(true);
  // A link to the open page also loads the post again.
  await page.loadDetail();
  setBlocking(false);
  expect(page.visibility).toBe('postGone');
  await vi.waitFor(() => expect(page.visibility).toBe('ok'));
});

it('an open post loads new comments and times after hours in the background and after a change of language', async () => {
  let hours = 3;
  const releaseTime = () => (texts.language === 'en' ? `${hours} hr ago` : `${hours}小时前`);
  const infos = [{ commentId: 1, author: guest }];
  const backEnd: TestPostOptions['backEnd'] = (router) => {
    router.service(PostService, {
      getDetail: () => ({ sourceId: 10, author, releaseTime: releaseTime() }),
    });
    router.service(CommentService, {
      getCommentList: () => ({ list: infos.map((info) => ({ ...info, releaseTime: releaseTime() })) }),
    });
  };
  const { page, list, comments, enterState } = await openLoadedPost({ backEnd });
  const times = () => [
    relativeTimeText(page.post?.releasedAt ?? ''),
    ...list.items.map((thread) => comments.comment(thread).releaseTime),
  ];
  await vi.waitFor(() => expect(times()).toEqual(['3小时前', '3小时前']));
  infos.unshift({ commentId: 2, author: guest });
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

it('a post that its author has made private is removed from the footprints when it is loaded again', async () => {
  let detail: object = { sourceId: 10, author, content: '早' };
  const backEnd: TestPostOptions['backEnd'] = (router) => {
    router.service(PostService, { getDetail: () => detail });
    router.service(CommentService, commentService);
  };
  const { page, services } = await openLoadedPost({ backEnd });
  const readContents = async () => (await readFootprints(services, 'post')).map(({ content }) => content);
  await vi.waitFor(async () => expect(await readContents()).toEqual(['早']));
  detail = { sourceId: 10, author, visible: PostVisible.PRIVATE };
  await page.loadDetail();
  await vi.waitFor(async () => expect(await readContents()).toEqual([]));
});
