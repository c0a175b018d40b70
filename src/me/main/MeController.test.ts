/*
 * Tests the controller of the Me tab against a simulated back end. The tests in the `describe`
 * block share a world with two people that is started before each test and ended after it, while
 * the two tests below it start an app from fixed replies. Opening the controller starts requests
 * that nobody awaits, so the tests wait with `eventually`, `when` or `vi.waitFor` until the first
 * figures are in, before they change anything. An `expect` without such a wait is deliberate: the
 * value has to be there as soon as the awaited call returns.
 */
import { when } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { peopleOf } from '@/people/People';
import { ownAlbumOf } from '@/profile/album/OwnAlbum';
import { removeBackground } from '@/profile/home/ownBackground';
import { startTestApp } from '@/test/startTestApp';
import { AppWorld, eventually, type Person, type TestApp } from '@/test/testWorld';
import { meTab } from '../meTab';
import { MeController, meOf } from './MeController';

describe('the Me tab', () => {
  let world: AppWorld;
  let ann: Person;
  let ben: Person;

  beforeEach(async () => {
    world = await AppWorld.start();
    ann = world.person('安');
    ben = world.person('本');
  });
  afterEach(() => world.end());

  // Creates its own controller instead of taking the one from `meOf`. A test can therefore compare
  // an opened tab with one that has only been preloaded.
  const openMe = ({ services }: TestApp) => openController(() => new MeController(services)).controller;

  /** How many people the user follows, and how many follow the user. */
  const followCounts = ({ home }: MeController) => ({
    following: home.followCounts.reply?.followingCount,
    followers: home.followCounts.reply?.followerCount,
  });

  it('has the cached promotion before it opens', async () => {
    const app = await world.startApp(ann);
    const me = openMe(app);
    await eventually(() => expect(me.partner).toBeDefined());
    // The controller from `meOf` hasn't been opened, so it gets the promotion from `preload`. That
    // is why `partner` can be read on the next line without `eventually`.
    await meTab.preload?.(app.services);
    expect(meOf(app.services).partner).toEqual(me.partner);
  });

  it('has the promotion and the user’s bio before it opens for the first time', async () => {
    world.backend.users.patchProfile(ann.id, { intro: '你好' });
    const { services } = await world.startApp(ann);
    // No tab was open before, so there is no earlier reply to restore, and `preload` has to
    // request the promotion and the profile itself.
    await meTab.preload?.(services);
    const { partner, home } = meOf(services);
    expect(partner).toBeDefined();
    expect(home.profile.person.intro).toBe('你好');
  });

  it('shows new likes when the user returns to it', async () => {
    const { postId } = await world.client(Post, ann).publish({ content: '早上好' });
    world.backend.reviews.decide('post', postId, true);
    const me = openMe(await world.startApp(ann));
    const likes = () => ({
      total: me.home.profile.details?.likedCount,
      ofPost: me.home.posts.post(postId)?.likeCount,
    });
    // This wait is needed because `refresh` does nothing while the first load is still running.
    // The zeros also show that the profile and the post have arrived, as both values are undefined
    // before that.
    await eventually(() => expect(likes()).toEqual({ total: 0, ofPost: 0 }));

    await world.client(Post, ben).likePost({ postId });
    await me.refresh();
    expect(likes()).toEqual({ total: 1, ofPost: 1 });
  });

  it('updates the number of followed people before the server has confirmed a follow', async () => {
    const app = await world.startApp(ann);
    const me = openMe(app);
    await eventually(() => expect(followCounts(me)).toEqual({ following: 0, followers: 0 }));
    // Without the details, `refresh` would take the first load for unfinished and return at once.
    await eventually(() => expect(me.home.profile.details).toBeDefined());
    // Holds back the reply to the follow for 300 ms. As `follow` isn't awaited either, the 1
    // expected below has to be there without the server's confirmation.
    world.backend.faults.add({ path: '/sns.v1.Relation/Follow', delayMs: 300, count: 1 });
    void peopleOf(app.services).follow(ben.id);
    await me.refresh();
    expect(followCounts(me)).toEqual({ following: 1, followers: 0 });
  });

  it('keeps the numbers of followers and followed people up to date', async () => {
    const app = await world.startApp(ann);
    const me = openMe(app);
    await eventually(() => expect(followCounts(me)).toEqual({ following: 0, followers: 0 }));
    await peopleOf(app.services).follow(ben.id);
    await eventually(() => expect(followCounts(me)).toEqual({ following: 1, followers: 0 }));
    // Ben follows through his own client, so the app doesn't take part in it. The controller
    // reloads the counts 500 ms after `followerChanges` has changed, so the new number can't be
    // expected at once.
    await world.client(Relation, ben).follow({ sourceId: ann.id });
    await eventually(() => expect(followCounts(me)).toEqual({ following: 1, followers: 1 }));
    await world.client(Relation, ben).unfollow({ sourceId: ann.id });
    await eventually(() => expect(followCounts(me)).toEqual({ following: 1, followers: 0 }));
  });

  it('doesn’t overwrite unsent profile changes when it reloads the profile', async () => {
    world.backend.users.patchProfile(ann.id, { backgroundImage: 'seed/photos/brook.jpg', intro: '你好' });
    const app = await world.startApp(ann);
    const { home } = openMe(app);
    await eventually(() => expect(home.profile.person.backgroundImage).toContain('brook'));

    // The connection has to fail before the two changes are made, so that neither of them reaches
    // the server.
    app.network.fault = 'offline';
    const removingBackground = removeBackground(app.services);
    // Closing the top layer with `true` answers the question whether to remove the picture. This
    // has to happen before `removingBackground` is awaited, as the removal waits for the answer.
    const confirmRemoval = () => navigator.close(navigator.top!, true);
    confirmRemoval();
    void mutationQueueOf(app.services).mutate('profile', ann.id, { to: { intro: '周末徒步' } });
    await removingBackground;

    app.network.repair();
    // The server may still have the old picture and bio when it answers this request. The user's
    // own changes have to win over that reply.
    await home.load();
    expect(home.profile.person).toMatchObject({ backgroundImage: '', intro: '周末徒步' });
  });
});

it('a user’s private photos don’t appear in the album of the next user, even if they load late', async () => {
  const profile = createDeferred<object>();
  // Both requests get the same promise, so a single `resolve` answers them together.
  const getHomepage = vi.fn(() => profile.promise);
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => router.service(User, { getHomepage }),
  });
  const { controller: me, end } = openController(() => new MeController(services));
  const loading = me.home.load();
  // Opening the tab sends the first request, and `load` sends the second one.
  await vi.waitFor(() => expect(getHomepage).toHaveBeenCalledTimes(2));
  // The order matters: the tab is closed and user 8 is logged in before the reply for user 7
  // arrives. Its photo `7.jpg` must then not show up in the album of user 8.
  end();
  await services.currentUser.setUserId(8);
  await services.currentUser.setToken('token-8');
  profile.resolve({ userId: 7, privateAlbum: ['7.jpg'] });
  await loading;
  expect(ownAlbumOf(services).photos).toEqual([]);
});

it('opening the Me tab sends each of its requests only once', async () => {
  const { services, calls } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' }, userhome_7: { userId: 7 } },
  });
  const { controller: me, end } = openController(() => new MeController(services));
  onTestFinished(end);
  await when(() => me.home.profile.details !== undefined);
  // The details are there by now, so this call does reach `home.refresh`. Even so, it must not
  // repeat a request.
  await me.refresh();
  // In alphabetical order, like the sorted calls. A second `GetHomepage` would make four entries
  // instead of three and fail the comparison.
  const pageRequests = ['GetHomepage', 'GetListBySelf', 'GetStatistics'];
  expect(calls.filter((call) => pageRequests.includes(call)).toSorted()).toEqual(pageRequests);
});
