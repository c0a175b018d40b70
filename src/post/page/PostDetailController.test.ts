/*
 * Tests how the controller of a post's page reacts to follows, blocks, a return to the app, a new
 * language and a change of user. The tests open a page with `openLoadedPost`, often with their own
 * fake services, then change some state and wait for the page to catch up. Most fake handlers are
 * closures over local variables, so assigning a variable changes the next response without
 * registering a new service. `vi.waitFor` is needed wherever a result depends on a request that
 * the test can't await.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import {
  Comment as CommentService,
  Post as PostService,
  PostVisible,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { createDeferred } from '@/app/createDeferred';
import { readFootprints } from '@/app/stores/footprints';
import { texts } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { peopleOf } from '@/people/People';
import { author, FakeCommentServer, guest } from '../FakeCommentServer';
import { openLoadedPost, POST_ID, setUpPostTests } from '../openTestPost';

setUpPostTests();

it('a followers-only post and its comments appear as soon as the user follows the author', async () => {
  // The only state of this fake server. The post and the comments are both derived from it, so
  // neither can appear before the server has received the follow.
  const followedIds = new Set<number>();
  const restricted = { sourceId: POST_ID, author, visible: PostVisible.ONLY_FOLLOWERS };
  const complete = { ...restricted, content: '早', isFollowing: true };
  const isFollowing = () => followedIds.has(author.userId);
  const { page, services, visibleTexts } = await openLoadedPost({
    backEnd: (router) => {
      router.service(PostService, { getDetail: () => (isFollowing() ? complete : restricted) });
      router.service(Relation, {
        follow: ({ sourceId }) => {
          followedIds.add(sourceId);
          return {};
        },
      });
      router.service(CommentService, {
        getCommentList: () => ({
          list: isFollowing() ? [{ commentId: 1, author: guest, content: '好' }] : [],
        }),
      });
    },
  });
  // The restricted answer has to arrive before the follow. Otherwise the test wouldn't cover the
  // change from hidden to visible.
  await vi.waitFor(() => expect(page.visibility).toBe('postHidden'));
  // Nothing reloads the page explicitly here. The controller notices the new expected visibility,
  // flushes the queued follow to the server, and then loads the post and its comments again.
  void peopleOf(services).follow(author.userId);
  await vi.waitFor(() => expect(page.post?.content).toBe('早'));
  await vi.waitFor(() => expect(visibleTexts()).toEqual([['好']]));
});

it('a post is hidden while its author is blocked, and reappears after an unblock', async () => {
  const { page, services } = await openLoadedPost();
  // Changes only the relation stored in the app. `visibility` is computed from it, so the checks
  // below can follow immediately, without `waitFor`.
  const setBlocking = (isBlocking: boolean) =>
    peopleOf(services).patch({ userId: author.userId, isBlocking });
  setBlocking(true);
  expect(page.visibility).toBe('postGone');
  setBlocking(false);
  expect(page.visibility).toBe('ok');
});

it('a post is reloaded from the server when the user unblocks its author', async () => {
  // Read by the post handler and set by `setBlocking`, so that the server and the app agree about
  // the block.
  let isBlocked = false;
  const { page, services } = await openLoadedPost({
    backEnd: (router) => {
      router.service(PostService, {
        getDetail() {
          if (isBlocked) throw new ConnectError('该动态不可见', Code.NotFound);
          return { sourceId: POST_ID, author, content: '早' };
        },
      });
      router.service(CommentService, new FakeCommentServer());
    },
  });
  await vi.waitFor(() => expect(page.post?.content).toBe('早'));
  const setBlocking = (isBlocking: boolean) => {
    isBlocked = isBlocking;
    peopleOf(services).patch({ userId: author.userId, isBlocking });
  };
  setBlocking(true);
  // Load the post again, as a link to the open page does.
  await page.loadDetail();
  // Removing the block in the app isn't enough, because the last answer of the server was
  // NotFound. The post is therefore still gone on the next line, and returns only after the reload
  // that the controller starts by itself.
  setBlocking(false);
  expect(page.visibility).toBe('postGone');
  await vi.waitFor(() => expect(page.visibility).toBe('ok'));
});

describe('an open post', () => {
  /** Opens a post with a comment. The server sends their age in the language of the app. */
  async function openAgingPost() {
    // The handlers read this object at every request, so a test can age the post or add comments
    // after the page is open. An age of 3 is sent as “3小时前”, or as “3 hr ago” when the app is in
    // English.
    const server = { ageInHours: 3, comments: [{ commentId: 1, author: guest }] };
    const releaseTime = () =>
      texts.language === 'en' ? `${server.ageInHours} hr ago` : `${server.ageInHours}小时前`;
    const opened = await openLoadedPost({
      backEnd: (router) => {
        router.service(PostService, {
          getDetail: () => ({ sourceId: POST_ID, author, releaseTime: releaseTime() }),
        });
        router.service(CommentService, {
          getCommentList: () => ({
            list: server.comments.map((comment) => ({ ...comment, releaseTime: releaseTime() })),
          }),
        });
      },
    });
    const { page, list } = opened;
    // The post's time passes through `relativeTimeText`, while the comments' times are compared
    // exactly as the server sent them.
    const shownTimes = () => ({
      post: relativeTimeText(page.post?.releasedAt ?? ''),
      comments: list.items.map((thread) => thread.comment.releaseTime),
    });
    // Waits until the post and its comment have both arrived, so that a test can't change `server`
    // during the first load.
    await vi.waitFor(() => expect(shownTimes()).toEqual({ post: '3小时前', comments: ['3小时前'] }));
    return { ...opened, server, shownTimes };
  }

  it('updates its comments and their times when the user returns after several hours', async () => {
    const { server, shownTimes, enterState } = await openAgingPost();
    server.comments.unshift({ commentId: 2, author: guest });
    server.ageInHours = 12;
    enterState('hidden');
    // Moves the clock forward by 9 hours, which matches the server's step from 3 to 12. The inner
    // `Date.now()` still returns the real time, because a new spy calls the original until
    // `mockReturnValue` takes effect. The jump has to happen between 'hidden' and 'resumed' to
    // count as time away.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 9 * 60 * 60_000);
    onTestFinished(() => now.mockRestore());
    enterState('resumed');
    await vi.waitFor(() =>
      expect(shownTimes()).toEqual({ post: '12小时前', comments: ['12小时前', '12小时前'] }),
    );
  });

  it('translates times like “3 hr ago” when the user changes the language', async () => {
    const { shownTimes } = await openAgingPost();
    // Registered before the switch, so the language is reset even if a check fails.
    onTestFinished(() => texts.use('zh'));
    await texts.use('en');
    await vi.waitFor(() => expect(shownTimes()).toEqual({ post: '3 hr ago', comments: ['3 hr ago'] }));
  });
});

it('a post that loads late isn’t added to the browsing history of the next user', async () => {
  // The handler returns whatever promise this variable holds. Replacing it with a deferred one
  // keeps the next request open until the test resolves it.
  let response = Promise.resolve<object>({ sourceId: POST_ID, author, content: '早' });
  const { page, services } = await openLoadedPost({
    backEnd: (router) => {
      router.service(PostService, { getDetail: () => response });
      router.service(CommentService, new FakeCommentServer());
    },
  });
  // Proves that a loaded post normally does enter the history. Without this, the empty list at the
  // end would mean little.
  await vi.waitFor(async () => expect(await readFootprints(services, 'post')).toHaveLength(1));
  const lateResponse = createDeferred<object>();
  response = lateResponse.promise;
  // Keeps the promise instead of awaiting it, because the user has to change while the request is
  // still open.
  const loading = page.loadDetail();
  await services.currentUser.setUserId(8);
  await services.currentUser.setToken('token-8');
  lateResponse.resolve({ sourceId: POST_ID, author, content: '早' });
  // Once this settles, `loadDetail` has had its chance to write to the history, so the empty list
  // below isn't just read too early.
  await loading;
  expect(await readFootprints(services, 'post')).toEqual([]);
});

it('reloading a post that is now private removes it from the browsing history', async () => {
  let detail: object = { sourceId: POST_ID, author, content: '早' };
  const { page, services } = await openLoadedPost({
    backEnd: (router) => {
      router.service(PostService, { getDetail: () => detail });
      router.service(CommentService, new FakeCommentServer());
    },
  });
  const readContents = async () => (await readFootprints(services, 'post')).map(({ content }) => content);
  // The entry must exist before the reload, or its absence afterwards would prove nothing.
  await vi.waitFor(async () => expect(await readContents()).toEqual(['早']));
  detail = { sourceId: POST_ID, author, visible: PostVisible.PRIVATE };
  await page.loadDetail();
  await vi.waitFor(async () => expect(await readContents()).toEqual([]));
});
