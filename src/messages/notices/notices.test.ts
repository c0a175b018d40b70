import { create } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FeedComment } from '@/api/client/feed';
import { Comment, Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { SdReplySchema } from '@/api/schema/gen/sns/v1/sns_pb';
import type { PageController } from '@/app/navigation/Layer';
import { openController } from '@/app/navigation/testPage';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { texts } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { ChannelType } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';
import { previewText } from '@/im/service/previews';
import {
  AppWorld,
  eventually,
  type Person,
  type TestApp,
  waitForUnwantedEffects,
} from '@/im/service/testWorld';
import { MeVisitorsController } from '@/me/visitors/MeVisitorsController';
import { commentStoreOf } from '@/post/comments/Comment';
import { PostComments } from '@/post/comments/PostComments';
import { follow } from '../../../backend/people/follow';
import { likePost } from '../../../backend/posts/likePost';
import { Visitors } from '../visitors/Visitors';
import { likes } from './likes';
import { newFans } from './newFans';
import { Replies } from './Replies';
import { SystemNotices } from './SystemNotices';

let world: AppWorld;
let ann: Person;
let app: TestApp;
/** Closes the pages that a test has opened. */
const disposers: (() => unknown)[] = [];

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  app = await world.startApp(ann);
});
afterEach(async () => {
  for (const dispose of disposers.splice(0)) dispose();
  vi.restoreAllMocks();
  await world.end();
});

/** Opens a controller like its page would. */
function open<Page extends PageController>(page: Page): Page {
  disposers.push(...((page.ready?.() as (() => unknown)[] | undefined) ?? []), page.onVisible!()!);
  return page;
}

const unreadIn = async (channelId: string) => {
  const channel = { channelId, channelType: ChannelType.person };
  return (await app.im.conversations.getConversation(channel))?.unreadCount;
};
const untilUnreadIs = (channelId: string, count: number) =>
  eventually(async () => expect(await unreadIn(channelId)).toBe(count));

const receiveFollowFrom = (person: Person) => follow(world.backend, person.id, ann.id);
const receiveSystemMessage = (zh: string, en = zh) =>
  world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh, en });

/** Publishes a post of the user, and approves it. */
async function publishPost(content: string): Promise<number> {
  const { postId } = await world.call(Post, ann).publish({ content });
  world.backend.reviews.decide('post', String(postId), true);
  return postId;
}

/** Hides the app, and shows it again two hours later. */
function returnAfterTwoHours(whileHidden = () => {}): void {
  app.enterState('hidden');
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 60 * 60_000);
  whileHidden();
  app.enterState('resumed');
}

describe('the list of new fans', () => {
  const { followers } = systemAccounts;
  const shownFans = ({ list, isUnread }: ReturnType<typeof newFans>) =>
    list.items.map((fan) => ({ name: fan.nickname, isUnread: isUnread(fan) }));

  it('marks fans as new while it is open, although their notices count as read', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    const fans = open(newFans(app.services));
    await eventually(() => expect(shownFans(fans)).toEqual([{ name: '本', isUnread: true }]));
    await untilUnreadIs(followers, 0);

    receiveFollowFrom(world.person('晨'));
    const both = [
      { name: '晨', isUnread: true },
      { name: '本', isUnread: true },
    ];
    await eventually(() => expect(shownFans(fans)).toEqual(both));
    await untilUnreadIs(followers, 0);
  });

  it('removes fans whose accounts were deleted', async () => {
    const [ben, deleted] = [world.person('本'), world.person('走了')];
    for (const person of [ben, deleted]) receiveFollowFrom(person);
    await untilUnreadIs(followers, 2);
    world.backend.users.patch(deleted.id, { deletedAt: Date.now() });
    const fans = open(newFans(app.services));
    await eventually(() => expect(shownFans(fans)).toMatchObject([{ name: '本' }]));
    await eventually(() => expect(world.backend.relations.follows.has(deleted.id, ann.id)).toBe(false));
  });

  it('leaves new fans unread if it fails to load', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    app.network.fault = 'offline';
    const { list } = open(newFans(app.services));
    await eventually(() => expect(list.failed).toBe(true));
    expect(await unreadIn(followers)).toBe(1);
    app.network.repair();
    await list.refresh();
    await untilUnreadIs(followers, 0);
  });

  it('leaves new fans unread while another page covers it', async () => {
    const fans = newFans(app.services);
    fans.ready();
    const cover = fans.onVisible();
    await eventually(() => expect(fans.list.loaded).toBe(true));
    cover();
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    await waitForUnwantedEffects();
    expect(await unreadIn(followers)).toBe(1);

    disposers.push(fans.onVisible());
    await untilUnreadIs(followers, 0);
    expect(fans.list.items).toHaveLength(1);
  });

  it('leaves new fans unread if the user closes it before it is loaded', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    const fans = newFans(app.services);
    const close = fans.onVisible();
    close();
    await eventually(() => expect(fans.list.items).toHaveLength(1));
    await waitForUnwantedEffects();
    expect(await unreadIn(followers)).toBe(1);
  });
});

describe('system notices', () => {
  const { admin } = systemAccounts;

  it('are shown in the language of the app', async () => {
    receiveSystemMessage('欢迎', 'Welcome');
    const { list } = open(new SystemNotices(app.services, admin));
    await eventually(() => expect(list.items).toHaveLength(1));
    await texts.use('en');
    expect(previewText(list.items[0]!.body)).toBe('Welcome');
    await texts.use('zh');
    expect(previewText(list.items[0]!.body)).toBe('欢迎');
  });

  it('load page by page, and new ones are added on top', async () => {
    for (let number = 1; number <= 45; number++) receiveSystemMessage(`${number}`);
    await untilUnreadIs(admin, 45);
    const { list } = open(new SystemNotices(app.services, admin));
    const shownTexts = () => list.items.map(({ body }) => ('text' in body ? body.text : ''));
    await eventually(() => expect(shownTexts()).toHaveLength(20));
    await list.loadMore();
    await list.loadMore();
    expect(shownTexts()).toEqual(Array.from({ length: 45 }, (_, index) => `${45 - index}`));
    expect(list.more).toBe('ended');

    receiveSystemMessage('46');
    await eventually(() => expect(shownTexts()[0]).toBe('46'));
    await untilUnreadIs(admin, 0);
  });

  it('stay unread if the user closes their page before it is loaded', async () => {
    receiveSystemMessage('欢迎');
    await untilUnreadIs(admin, 1);
    const notices = new SystemNotices(app.services, admin);
    const close = notices.onVisible();
    close();
    await eventually(() => expect(notices.list.items).toHaveLength(1));
    await waitForUnwantedEffects();
    expect(await unreadIn(admin)).toBe(1);
  });
});

it('an open list of notices creates notifications only while the app is hidden', async () => {
  const fans = open(newFans(app.services));
  const notices = open(new SystemNotices(app.services, systemAccounts.admin));
  await eventually(() => expect(fans.list.loaded).toBe(true));
  await eventually(() => expect(notices.list.loaded).toBe(true));
  app.enterState('hidden');
  receiveFollowFrom(world.person('本'));
  await eventually(() => expect(app.notifications).toHaveLength(1));
  receiveSystemMessage('欢迎');
  await eventually(() => expect(app.notifications).toHaveLength(2));
  await waitForUnwantedEffects();
  expect(app.notifications).toHaveLength(2);

  app.enterState('resumed');
  await eventually(() => expect(app.notifications).toHaveLength(0));
  expect(fans.list.items).toHaveLength(1);
  expect(notices.list.items).toHaveLength(1);
});

describe('the two lists of visitors', () => {
  /** Opens the list of the Messages tab and the one of the user's own profile. */
  function openVisitorLists() {
    const messages = openController((signal) => new Visitors(app.services, signal));
    const profile = openController((signal) => new MeVisitorsController(app.services, signal));
    const close = () => {
      messages.end();
      profile.end();
    };
    disposers.push(close);
    return { lists: [messages.controller.list, profile.controller.visitors], close };
  }

  it('leave visits unread if they fail to load', async () => {
    app.im.visits.set(2);
    app.network.fault = 'offline';
    const { lists } = openVisitorLists();
    await eventually(() => expect(lists.map(({ failed }) => failed)).toEqual([true, true]));
    expect(app.im.visits.count).toBe(2);
    app.network.repair();
    await lists[0]!.refresh();
    expect(app.im.visits.count).toBe(0);
  });

  it('leave visits unread if the user closes them before they are loaded', async () => {
    app.im.visits.set(1);
    const { lists, close } = openVisitorLists();
    close();
    await eventually(() => expect(lists.map(({ loaded }) => loaded)).toEqual([true, true]));
    await waitForUnwantedEffects();
    expect(app.im.visits.count).toBe(1);
  });

  it('are refreshed when the app returns after hours', async () => {
    const visit = (name: string) => world.backend.visits.record(world.person(name).id, ann.id);
    visit('本');
    const { lists } = openVisitorLists();
    const shown = () =>
      lists.map(({ items }) => items.map(({ nickname, lastVisitTime }) => `${nickname} ${lastVisitTime}`));
    await eventually(() => expect(shown()).toEqual([['本 刚刚'], ['本 刚刚']]));
    returnAfterTwoHours(() => visit('晨'));
    const updated = ['晨 刚刚', '本 2小时前'];
    await eventually(() => expect(shown()).toEqual([updated, updated]));
  });
});

it('all loaded pages of likes are refreshed when the app returns after hours', async () => {
  const postId = await publishPost('日落');
  for (let number = 1; number <= 25; number++) likePost(world.backend, world.person(`${number}`).id, postId);
  await untilUnreadIs(systemAccounts.likes, 25);
  const { list } = open(likes(app.services));
  await eventually(() => expect(list.loaded).toBe(true));
  await list.loadMore();
  const times = () => list.items.map(({ time }) => time);
  expect(times()).toEqual(Array(25).fill('刚刚'));
  returnAfterTwoHours();
  await eventually(() => expect(times()).toEqual(Array(25).fill('2小时前')));
});

describe('a like of a reply', () => {
  const reply = create(SdReplySchema, { postId: 1, commentId: 2, userId: 3 });

  it('is rolled back if the server refuses it', async () => {
    const replies = open(new Replies(app.services));
    vi.spyOn(FeedComment, 'likeComment').mockResolvedValue(false);
    replies.like(reply);
    expect(replies.isLiked(reply)).toBe(true);
    await eventually(() => expect(replies.isLiked(reply)).toBe(false));
  });

  it('is sent once if the user taps twice', async () => {
    const replies = open(new Replies(app.services));
    const request = vi.spyOn(FeedComment, 'likeComment').mockResolvedValue(true);
    replies.like(reply);
    replies.like(reply);
    await mutationQueueOf(app.services).flush();
    expect(replies.isLiked(reply)).toBe(true);
    expect(request).toHaveBeenCalledOnce();
  });

  it('is still shown on the next visit, even offline', async () => {
    const postId = await publishPost('有人吗');
    await world.call(Comment, world.person('本')).publish({ postId, content: '在' });
    const replies = open(new Replies(app.services));
    const areLiked = ({ notices, isLiked }: Replies) => notices.list.items.map(isLiked);
    await eventually(() => expect(areLiked(replies)).toEqual([false]));
    replies.like(replies.notices.list.items[0]!);
    await mutationQueueOf(app.services).flush();

    app.network.fault = 'offline';
    const next = open(new Replies(app.services));
    await eventually(() => expect(areLiked(next)).toEqual([true]));
  });
});

describe('notices about a post or comment', () => {
  /**
   * Lets Ben answer two posts of the user, and answer and like the user's comment below the second one. Opens
   * the lists of replies and likes.
   */
  async function openWithReplies() {
    const bensComments = world.call(Comment, world.person('本'));
    const sunsetId = await publishPost('日落');
    const questionId = await publishPost('有人吗');
    await bensComments.publish({ postId: sunsetId, content: '真美' });
    await bensComments.publish({ postId: questionId, content: '在' });
    const { commentId } = await world.call(Comment, ann).publish({ postId: questionId, content: '谁' });
    await bensComments.publish({ postId: questionId, replyId: commentId, content: '我' });
    await bensComments.likeComment({ commentId });

    const replies = open(new Replies(app.services)).notices.list;
    const likedItems = open(likes(app.services)).list;
    const shown = () => ({
      replies: replies.items.map(({ content }) => content),
      liked: likedItems.items.map(({ content }) => content),
    });
    await eventually(() => expect(shown()).toEqual({ replies: ['我', '在', '真美'], liked: ['谁'] }));
    return { shown, sunsetId, questionId, commentId };
  }

  it('disappear as soon as the user deletes the post', async () => {
    const { shown, sunsetId } = await openWithReplies();
    const deleting = postStoreOf(app.services).delete(sunsetId);
    expect(shown()).toEqual({ replies: ['我', '在'], liked: ['谁'] });
    await deleting;
  });

  it('disappear when the user deletes the comment', async () => {
    const { shown, questionId, commentId } = await openWithReplies();
    const comments = new PostComments(app.services, questionId);
    await comments.start();
    const deleting = comments.remove(commentStoreOf(app.services).get(commentId)!);
    expect(shown().liked).toEqual([]);
    await deleting;
    await eventually(() => expect(shown()).toEqual({ replies: ['在', '真美'], liked: [] }));
    comments.close();
  });
});
