import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { FeedComment } from '@/api/client/feed';
import { Comment, Post } from '@/api/schema/gen/feed/v1/feed_pb';
import type { PageController } from '@/app/navigation/Layer';
import { openController } from '@/app/navigation/testPage';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { texts } from '@/app/texts/texts';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { systemAccounts } from '@/im/client/systemAccounts';
import { previewText } from '@/im/service/previews';
import { AppWorld, eventually, type Person, type TestApp } from '@/im/service/testWorld';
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
const endings: (() => unknown)[] = [];

vi.setConfig({ testTimeout: 30_000 });

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  app = await world.startApp(ann);
});
afterEach(async () => {
  for (const end of endings.splice(0)) end();
  vi.restoreAllMocks();
  await world.end();
});

/** Opens a controller like its page would. */
function open<Page extends PageController>(page: Page): Page {
  endings.push(...((page.ready?.() as (() => unknown)[] | undefined) ?? []), page.onVisible!()!);
  return page;
}

const unreadIn = async (channelId: string) =>
  (await app.im.conversations.getConversation({ channelId, channelType: 1 }))?.unreadCount;

it('unread fans stay marked while their list is open', async () => {
  const [ben, gone] = [world.person('本'), world.person('走了')];
  for (const { id } of [ben, gone]) follow(world.backend, id, ann.id);
  await eventually(async () => expect(await unreadIn(systemAccounts.followers)).toBe(2));
  world.backend.users.patch(gone.id, { deletedAt: Date.now() });
  const fans = open(newFans(app.services));
  const shown = () => fans.list.items.map((fan) => [fan.nickname, fans.isUnread(fan)]);
  await eventually(() => expect(shown()).toEqual([['本', true]]));
  await eventually(async () => expect(await unreadIn(systemAccounts.followers)).toBe(0));
  await eventually(() => expect(world.backend.relations.follows.has(gone.id, ann.id)).toBe(false));

  follow(world.backend, world.person('晨').id, ann.id);
  await eventually(() =>
    expect(shown()).toEqual([
      ['晨', true],
      ['本', true],
    ]),
  );
  await eventually(async () => expect(await unreadIn(systemAccounts.followers)).toBe(0));
});

it('new fans and visitors stay unread if their lists fail to load', async () => {
  follow(world.backend, world.person('本').id, ann.id);
  await eventually(async () => expect(await unreadIn(systemAccounts.followers)).toBe(1));
  app.im.visits.set(2);
  app.network.fault = 'offline';
  const fans = open(newFans(app.services));
  const visitors = new Visitors(app.services, new AbortController().signal);
  visitors.ready();
  await eventually(() => expect([fans.list.failed, visitors.list.failed]).toEqual([true, true]));
  expect([await unreadIn(systemAccounts.followers), app.im.visits.count]).toEqual([1, 2]);
  app.network.repair();
  await Promise.all([fans.list.refresh(), visitors.list.refresh()]);
  await eventually(async () => expect(await unreadIn(systemAccounts.followers)).toBe(0));
  expect(app.im.visits.count).toBe(0);
});

it('new notices are announced while the app is hidden', async () => {
  const fans = open(newFans(app.services));
  const notices = open(new SystemNotices(app.services, systemAccounts.admin));
  await eventually(() => expect([fans.list.loaded, notices.list.loaded]).toEqual([true, true]));
  app.enterState('hidden');
  follow(world.backend, world.person('本').id, ann.id);
  await eventually(() => expect(app.notifications).toHaveLength(1));
  world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh: '欢迎', en: 'Welcome' });
  await eventually(() => expect(app.notifications).toHaveLength(2));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(app.notifications).toHaveLength(2);
  app.enterState('resumed');
  await eventually(() => expect(app.notifications).toHaveLength(0));
  expect([fans.list.items.length, notices.list.items.length]).toEqual([1, 1]);
});

it('new notices stay unread while another page covers the list', async () => {
  const fans = newFans(app.services);
  fans.ready();
  const cover = fans.onVisible();
  await eventually(() => expect(fans.list.loaded).toBe(true));
  cover();
  follow(world.backend, world.person('本').id, ann.id);
  await eventually(async () => expect(await unreadIn(systemAccounts.followers)).toBe(1));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await unreadIn(systemAccounts.followers)).toBe(1);
  endings.push(fans.onVisible());
  await eventually(async () => expect(await unreadIn(systemAccounts.followers)).toBe(0));
  expect(fans.list.items).toHaveLength(1);
});

it('notices stay unread if the user leaves before the list is loaded', async () => {
  follow(world.backend, world.person('本').id, ann.id);
  world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh: '欢迎', en: 'Welcome' });
  const unread = () => Promise.all([systemAccounts.followers, systemAccounts.admin].map(unreadIn));
  await eventually(async () => expect(await unread()).toEqual([1, 1]));
  app.im.visits.set(1);
  const pages = [newFans(app.services), new SystemNotices(app.services, systemAccounts.admin)];
  for (const page of pages) page.onVisible()();
  const visitors = openController((signal) => new Visitors(app.services, signal));
  const ownVisitors = openController((signal) => new MeVisitorsController(app.services, signal));
  for (const { end } of [visitors, ownVisitors]) end();
  await eventually(() => expect(pages.map(({ list }) => list.items.length)).toEqual([1, 1]));
  const visits = [visitors.controller.list, ownVisitors.controller.visitors];
  await eventually(() => expect(visits.map(({ loaded }) => loaded)).toEqual([true, true]));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([...(await unread()), app.im.visits.count]).toEqual([1, 1, 1]);
});

it('open visitor lists are refreshed when the app returns after hours', async () => {
  const visit = (name: string) => world.backend.visits.record(world.person(name).id, ann.id);
  visit('本');
  const visitors = openController((signal) => new Visitors(app.services, signal));
  const ownVisitors = openController((signal) => new MeVisitorsController(app.services, signal));
  endings.push(visitors.end, ownVisitors.end);
  const lists = [visitors.controller.list, ownVisitors.controller.visitors];
  const shown = () =>
    lists.map(({ items }) => items.map(({ nickname, lastVisitTime }) => `${nickname} ${lastVisitTime}`));
  await eventually(() => expect(shown()).toEqual([['本 刚刚'], ['本 刚刚']]));
  app.enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 60 * 60_000);
  visit('晨');
  app.enterState('resumed');
  const later = ['晨 刚刚', '本 2小时前'];
  await eventually(() => expect(shown()).toEqual([later, later]));
  now.mockRestore();
});

it('all loaded pages of likes are refreshed when the app returns after hours', async () => {
  const { postId } = await world.call(Post, ann).publish({ content: '日落' });
  world.backend.reviews.decide('post', String(postId), true);
  for (let number = 1; number <= 25; number++) likePost(world.backend, world.person(`${number}`).id, postId);
  await eventually(async () => expect(await unreadIn(systemAccounts.likes)).toBe(25));
  const { list } = open(likes(app.services));
  await eventually(() => expect(list.loaded).toBe(true));
  await list.loadMore();
  const times = () => [list.items.length, ...new Set(list.items.map(({ time }) => time))];
  expect(times()).toEqual([25, '刚刚']);
  app.enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 60 * 60_000);
  app.enterState('resumed');
  await eventually(() => expect(times()).toEqual([25, '2小时前']));
  now.mockRestore();
});

it('system notices are shown in the language of the app', async () => {
  world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh: '欢迎', en: 'Welcome' });
  const { list } = open(new SystemNotices(app.services, systemAccounts.admin));
  await eventually(() => expect(list.items).toHaveLength(1));
  const read = async (language: 'zh' | 'en') => {
    await texts.use(language);
    return previewText(list.items[0]!.body);
  };
  expect([await read('en'), await read('zh')]).toEqual(['Welcome', '欢迎']);
});

it('system notices load page by page, and new ones are added on top', async () => {
  const write = (text: string) =>
    world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh: text, en: text });
  for (let number = 1; number <= 45; number++) write(`${number}`);
  await eventually(async () => expect(await unreadIn(systemAccounts.admin)).toBe(45));
  const { list } = open(new SystemNotices(app.services, systemAccounts.admin));
  const texts = () => list.items.map(({ body }) => ('text' in body ? body.text : ''));
  await eventually(() => expect(texts()).toHaveLength(20));
  await list.loadMore();
  await list.loadMore();
  expect(texts()).toEqual(Array.from({ length: 45 }, (_, index) => `${45 - index}`));
  expect(list.more).toBe('ended');
  write('46');
  await eventually(() => expect(texts()[0]).toBe('46'));
  await eventually(async () => expect(await unreadIn(systemAccounts.admin)).toBe(0));
});

it('a like of a reply is rolled back if the server refuses it', async () => {
  const replies = open(new Replies(app.services));
  const reply = { postId: 1, commentId: 2, userId: 3, isLiking: false } as Parameters<typeof replies.like>[0];
  const like = vi.spyOn(FeedComment, 'likeComment').mockResolvedValue(false);
  replies.like(reply);
  expect(replies.isLiked(reply)).toBe(true);
  await eventually(() => expect(replies.isLiked(reply)).toBe(false));
  like.mockResolvedValue(true);
  replies.like(reply);
  replies.like(reply);
  await mutationQueueOf(app.services).flush();
  expect(replies.isLiked(reply)).toBe(true);
  expect(like).toHaveBeenCalledTimes(2);
});

it('a liked reply is still shown as liked on the next visit, even offline', async () => {
  const ben = world.person('本');
  const posts = world.call(Post, ann);
  const { postId } = await posts.publish({ content: '有人吗' });
  world.backend.reviews.decide('post', String(postId), true);
  await world.call(Comment, ben).publish({ postId, content: '在' });
  const replies = open(new Replies(app.services));
  const isLiked = ({ notices, isLiked }: Replies) => notices.list.items.map(isLiked);
  await eventually(() => expect(isLiked(replies)).toEqual([false]));
  replies.like(replies.notices.list.items[0]!);
  await mutationQueueOf(app.services).flush();
  app.network.fault = 'offline';
  const next = open(new Replies(app.services));
  await eventually(() => expect(isLiked(next)).toEqual([true]));
});

it('notices about a post or comment disappear as soon as the user deletes it', async () => {
  const ben = world.person('本');
  const publish = async (content: string) => {
    const { postId } = await world.call(Post, ann).publish({ content });
    world.backend.reviews.decide('post', String(postId), true);
    return postId;
  };
  const [sunset, question] = [await publish('日落'), await publish('有人吗')];
  for (const postId of [sunset, question]) await world.call(Comment, ben).publish({ postId, content: '在' });
  const { commentId } = await world.call(Comment, ann).publish({ postId: question, content: '谁' });
  await world.call(Comment, ben).publish({ postId: question, replyId: commentId, content: '我' });
  await world.call(Comment, ben).likeComment({ commentId });

  const [replies, received] = [open(new Replies(app.services)).notices, open(likes(app.services))];
  const shown = () => [replies, received].map(({ list }) => list.items.map(({ content }) => content));
  await eventually(() => expect(shown()).toEqual([['我', '在', '在'], ['谁']]));
  const comments = new PostComments(app.services, question);
  await comments.start();

  const deletingPost = postStoreOf(app.services).delete(sunset);
  expect(shown()).toEqual([['我', '在'], ['谁']]);
  const deletingComment = comments.remove(commentStoreOf(app.services).get(commentId)!);
  expect(shown()[1]).toEqual([]);
  await Promise.all([deletingPost, deletingComment]);
  await eventually(() => expect(shown()).toEqual([['在'], []]));
  comments.close();
});
