/*
 * Tests the `Me` controller, mostly against a simulated backend with two people, where Ann's app
 * is under test and Ben acts through direct calls. The tests cover returning to the page, changes
 * the server hasn't received yet, and follow counts that update while the page is open. The last
 * test uses the simpler fake server instead, because it needs the list of calls made. The world is
 * created anew for each test and ended afterwards, so no data carries over.
 */
import { when } from 'mobx';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { AppWorld, eventually, type Person, type TestApp } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
import { removeBackground } from '@/profile/home/ownBackground';
import { startTestApp } from '@/start/startTestApp';
import { Me } from './Me';

let world: AppWorld;
let ann: Person;
let ben: Person;

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
});
afterEach(() => world.end());

const openMe = ({ services }: TestApp) => openController(() => new Me(services)).controller;

it('whoever comes back to it finds what others and he himself have done meanwhile', async () => {
  const { postId } = await world.call(Post, ann).publish({ content: '早上好' });
  // The post is approved before the app starts, so that it is among the posts the page loads.
  world.backend.reviews.decide('post', postId, true);
  const app = await world.startApp(ann);
  const me = openMe(app);
  const likes = () => [me.home.homepage?.likedCount, me.home.posts.post(postId)?.likeCount];
  await eventually(() => expect(likes()).toEqual([0, 0]));
  await world.call(Post, ben).likePost({ postId });
  // Delays the next follow request by 300 ms, so it is still under way when `arrive` is called.
  // The expected count of 1 then shows that `arrive` doesn't settle for the number from before the
  // follow.
  world.backend.faults.add({ path: '/sns.v1.Relation/Follow', delayMs: 300, count: 1 });
  void peopleOf(app.services).follow(ben.id);
  await me.arrive();
  // Checked without polling: once `arrive` has resolved, the likes and the count must already be
  // up to date.
  expect([likes(), me.home.followCounts.reply?.followingCount]).toEqual([[1, 1], 1]);
});

it('what the user has changed of himself stays so while the server has not heard of it', async () => {
  world.backend.users.patchProfile(ann.id, { backgroundImage: 'seed/photos/brook.jpg', intro: '你好' });
  const app = await world.startApp(ann);
  const me = openMe(app);
  const shown = () => [me.home.person.backgroundImage, me.home.person.intro];
  await eventually(() => expect(shown()).toEqual([expect.stringContaining('brook'), '你好']));

  // The connection is cut before both changes, so the server still has the old background and
  // intro.
  app.network.fault = 'offline';
  const removing = removeBackground(app.services);
  // `removeBackground` opens a layer and waits for its answer. Closing that layer with `true`
  // confirms the removal, so this must come before `removing` is awaited.
  navigator.close(navigator.top!, true);
  void mutationQueueOf(app.services).mutate('profile', ann.id, { intro: '周末徒步' }, undefined);
  await removing;
  app.network.repair();
  // Loads the page's data again once the connection is back. The values from the server must not
  // replace the user's own changes.
  await me.home.load();
  expect(shown()).toEqual(['', '周末徒步']);
});

it('counts at once whom the user follows on the pages above it, and who begins or ceases to follow him', async () => {
  const app = await world.startApp(ann);
  // Ben's follow and unfollow are made outside this app, so the app has to be told of them. The
  // messaging service must be running for that before Ben acts.
  await app.services.im.ensureStarted();
  const me = openMe(app);
  // Both counts are `undefined` until the first reply, so the wait for [0, 0] also proves that
  // they have loaded.
  const counts = () => [
    me.home.followCounts.reply?.followingCount,
    me.home.followCounts.reply?.followerCount,
  ];
  await eventually(() => expect(counts()).toEqual([0, 0]));
  await peopleOf(app.services).follow(ben.id);
  await eventually(() => expect(counts()).toEqual([1, 0]));
  await world.call(Relation, ben).follow({ sourceId: ann.id });
  await eventually(() => expect(counts()).toEqual([1, 1]));
  await world.call(Relation, ben).unfollow({ sourceId: ann.id });
  await eventually(() => expect(counts()).toEqual([1, 0]));
});

it('asks once for what it shows when it opens, though what the last visit left is there before', async () => {
  const { services, calls } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' }, userhome_7: { userId: 7 } },
  });
  const { controller: me, end } = openController(() => new Me(services));
  await when(() => me.home.homepage !== undefined);
  await me.arrive();
  const expectedCalls = ['GetHomepage', 'GetStatistics', 'GetListBySelf'];
  // Comparing the sorted names catches both a missing call and a repeated one: a second
  // 'GetHomepage' would make the array four long.
  expect(calls.filter((call) => expectedCalls.includes(call)).sort()).toEqual(expectedCalls.sort());
  end();
});
