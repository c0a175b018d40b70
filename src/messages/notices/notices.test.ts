/*
 * Tests that follows and system messages raise notifications while Ann's app is hidden, and that a
 * long absence refreshes the loaded likes. The tests act on the simulated back end and open lists
 * through `openPage`. They poll with `eventually`, because effects reach the app asynchronously.
 */
import { expect, it } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { ann, eventually, type Person, waitForUnwantedEffects, world } from '@/test/testWorld';
import { follow } from '../../../backend/people/follow';
import { likePost } from '../../../backend/posts/likePost';
import { likes } from './likes';
import { newFans } from './newFans';
import { SystemNotices } from './SystemNotices';
import {
  app,
  openPage,
  publishPost,
  returnAfterTwoHours,
  startAppForEachTest,
  untilUnreadIs,
} from './testNotices';

startAppForEachTest();

const receiveFollowFrom = (person: Person) => follow(world.backend, person.id, ann.id);
const receiveSystemMessage = (zh: string, en = zh) =>
  world.backend.messenger.sendSystemMessage(systemAccounts.admin, ann.id, { zh, en });

it('new fans and system messages cause notifications while the app is in the background', async () => {
  const fans = openPage(() => newFans(app.services)).controller;
  const notices = openPage(() => new SystemNotices(app.services, systemAccounts.admin)).controller;
  // Both lists finish loading before the app is hidden, so the follow and the message below arrive
  // as new events and not as part of a first page.
  await eventually(() => expect(fans.list.loaded).toBe(true));
  await eventually(() => expect(notices.list.loaded).toBe(true));
  app.enterState('hidden');
  receiveFollowFrom(world.person('本'));
  await eventually(() => expect(app.notifications).toHaveLength(1));
  receiveSystemMessage('欢迎');
  await eventually(() => expect(app.notifications).toHaveLength(2));
  // The count has already reached two. This wait gives a late duplicate the time to appear, which
  // would raise it to three.
  await waitForUnwantedEffects();
  expect(app.notifications).toHaveLength(2);

  app.enterState('resumed');
  await eventually(() => expect(app.notifications).toHaveLength(0));
  expect(fans.list.items).toHaveLength(1);
  expect(notices.list.items).toHaveLength(1);
});

it('returning to the app after two hours refreshes all loaded likes, not only the first page', async () => {
  const postId = await publishPost('日落');
  for (let number = 1; number <= 25; number++) likePost(world.backend, world.person(`${number}`).id, postId);
  await untilUnreadIs(systemAccounts.likes, 25);
  const { list } = openPage(() => likes(app.services)).controller;
  await eventually(() => expect(list.loaded).toBe(true));
  // Without this call only the first page would be loaded, and the test couldn't show that later
  // pages are refreshed too.
  await list.loadMore();
  const times = () => list.items.map(({ time }) => time);
  expect(times()).toEqual(Array(25).fill('刚刚'));
  returnAfterTwoHours();
  await eventually(() => expect(times()).toEqual(Array(25).fill('2小时前')));
});
