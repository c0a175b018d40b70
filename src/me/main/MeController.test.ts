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
import { MeController } from './MeController';

let world: AppWorld;
let ann: Person;
let ben: Person;

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
});
afterEach(() => world.end());

const openMe = ({ services }: TestApp) => openController(() => new MeController(services)).controller;

it('updates likes and follow counts when the user returns to the tab', async () => {
  const { postId } = await world.call(Post, ann).publish({ content: '早上好' });
  world.backend.reviews.decide('post', postId, true);
  const app = await world.startApp(ann);
  const me = openMe(app);
  const likes = () => [me.home.homepage?.likedCount, me.home.posts.post(postId)?.likeCount];
  await eventually(() => expect(likes()).toEqual([0, 0]));
  await world.call(Post, ben).likePost({ postId });
  world.backend.faults.add({ path: '/sns.v1.Relation/Follow', delayMs: 300, count: 1 });
  void peopleOf(app.services).follow(ben.id);
  await me.refresh();
  expect([likes(), me.home.followCounts.reply?.followingCount]).toEqual([[1, 1], 1]);
});

it('keeps profile changes that the server hasn’t received yet when the profile is reloaded', async () => {
  world.backend.users.patchProfile(ann.id, { backgroundImage: 'seed/photos/brook.jpg', intro: '你好' });
  const app = await world.startApp(ann);
  const me = openMe(app);
  const shown = () => [me.home.person.backgroundImage, me.home.person.intro];
  await eventually(() => expect(shown()).toEqual([expect.stringContaining('brook'), '你好']));

  app.network.fault = 'offline';
  const removing = removeBackground(app.services);
  navigator.close(navigator.top!, true);
  void mutationQueueOf(app.services).mutate('profile', ann.id, { intro: '周末徒步' }, undefined);
  await removing;
  app.network.repair();
  await me.home.load();
  expect(shown()).toEqual(['', '周末徒步']);
});

it('updates the follow counts when the user follows somebody or gains or loses a fan', async () => {
  const app = await world.startApp(ann);
  await app.services.im.ensureStarted();
  const me = openMe(app);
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

it('sends each request only once when the tab opens, even if cached data is shown first', async () => {
  const { services, calls } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' }, userhome_7: { userId: 7 } },
  });
  const { controller: me, end } = openController(() => new MeController(services));
  await when(() => me.home.homepage !== undefined);
  await me.refresh();
  const expectedCalls = ['GetHomepage', 'GetStatistics', 'GetListBySelf'];
  expect(calls.filter((call) => expectedCalls.includes(call)).sort()).toEqual(expectedCalls.sort());
  end();
});
