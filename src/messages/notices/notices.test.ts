import { describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { systemAccounts } from '@/im/client/systemAccounts';
import { previewText } from '@/im/service/previews';
import { eventually, type Person, waitForUnwantedEffects } from '@/im/service/testWorld';
import { follow } from '../../../backend/people/follow';
import { likePost } from '../../../backend/posts/likePost';
import { likes } from './likes';
import { newFans } from './newFans';
import { SystemNotices } from './SystemNotices';
import {
  ann,
  app,
  openPage,
  publishPost,
  returnAfterTwoHours,
  startAppForEachTest,
  unreadIn,
  untilUnreadIs,
  world,
} from './testNotices';

startAppForEachTest();

const receiveFollowFrom = (person: Person) => follow(world.backend, person.id, ann.id);
const receiveSystemMessage = (zh: string, en = zh) =>
  world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh, en });

describe('the list of new fans', () => {
  const { followers } = systemAccounts;
  const shownFans = ({ list, isUnread }: ReturnType<typeof newFans>) =>
    list.items.map((fan) => ({ name: fan.nickname, isUnread: isUnread(fan) }));

  it('marks fans as new while it is open, although their notices count as read', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    const fans = openPage(() => newFans(app.services)).controller;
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
    const fans = openPage(() => newFans(app.services)).controller;
    await eventually(() => expect(shownFans(fans)).toMatchObject([{ name: '本' }]));
    await eventually(() => expect(world.backend.relations.follows.has(deleted.id, ann.id)).toBe(false));
  });

  it('leaves new fans unread if it fails to load', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    app.network.fault = 'offline';
    const { list } = openPage(() => newFans(app.services)).controller;
    await eventually(() => expect(list.failed).toBe(true));
    expect(await unreadIn(followers)).toBe(1);
    app.network.repair();
    await list.refresh();
    await untilUnreadIs(followers, 0);
  });

  it('leaves new fans unread while another page covers it', async () => {
    const { controller: fans, cover, uncover } = openPage(() => newFans(app.services));
    await eventually(() => expect(fans.list.loaded).toBe(true));
    cover();
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    await waitForUnwantedEffects();
    expect(await unreadIn(followers)).toBe(1);

    uncover();
    await untilUnreadIs(followers, 0);
    expect(fans.list.items).toHaveLength(1);
  });

  it('leaves new fans unread if the user closes it before it is loaded', async () => {
    receiveFollowFrom(world.person('本'));
    await untilUnreadIs(followers, 1);
    const { controller: fans, end } = openPage(() => newFans(app.services));
    end();
    await eventually(() => expect(fans.list.items).toHaveLength(1));
    await waitForUnwantedEffects();
    expect(await unreadIn(followers)).toBe(1);
  });
});

describe('system notices', () => {
  const { admin } = systemAccounts;

  it('are shown in the language of the app', async () => {
    receiveSystemMessage('欢迎', 'Welcome');
    const { list } = openPage(() => new SystemNotices(app.services, admin)).controller;
    await eventually(() => expect(list.items).toHaveLength(1));
    await texts.use('en');
    expect(previewText(list.items[0]!.body)).toBe('Welcome');
    await texts.use('zh');
    expect(previewText(list.items[0]!.body)).toBe('欢迎');
  });

  it('load page by page, and new ones are added on top', async () => {
    for (let number = 1; number <= 45; number++) receiveSystemMessage(`${number}`);
    await untilUnreadIs(admin, 45);
    const { list } = openPage(() => new SystemNotices(app.services, admin)).controller;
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
    const { controller: notices, end } = openPage(() => new SystemNotices(app.services, admin));
    end();
    await eventually(() => expect(notices.list.items).toHaveLength(1));
    await waitForUnwantedEffects();
    expect(await unreadIn(admin)).toBe(1);
  });
});

it('an open list of notices creates notifications only while the app is hidden', async () => {
  const fans = openPage(() => newFans(app.services)).controller;
  const notices = openPage(() => new SystemNotices(app.services, systemAccounts.admin)).controller;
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

it('all loaded pages of likes are refreshed when the app returns after hours', async () => {
  const postId = await publishPost('日落');
  for (let number = 1; number <= 25; number++) likePost(world.backend, world.person(`${number}`).id, postId);
  await untilUnreadIs(systemAccounts.likes, 25);
  const { list } = openPage(() => likes(app.services)).controller;
  await eventually(() => expect(list.loaded).toBe(true));
  await list.loadMore();
  const times = () => list.items.map(({ time }) => time);
  expect(times()).toEqual(Array(25).fill('刚刚'));
  returnAfterTwoHours();
  await eventually(() => expect(times()).toEqual(Array(25).fill('2小时前')));
});
