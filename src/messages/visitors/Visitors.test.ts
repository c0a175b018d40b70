/*
 * Checks the two visitor lists, the one in the Messages tab and the one in the user's own profile,
 * against the same simulated back end. Most cases open both at once and compare them pairwise, so
 * the two can't drift apart in behavior. The counter of new visits may be cleared only by a list
 * that has loaded while its page was open.
 */
import { describe, expect, it } from 'vitest';
import { MeVisitorsController } from '@/me/visitors/MeVisitorsController';
import { ann, eventually, waitForUnwantedEffects, world } from '@/test/testWorld';
import { app, openPage, returnAfterTwoHours, startAppForEachTest } from '../notices/testNotices';
import { Visitors } from './Visitors';

startAppForEachTest();

describe('the lists of profile visitors', () => {
  /** Opens the list of the Messages tab and the one of the user's own profile. */
  function openVisitorLists() {
    const messages = openPage((signal) => new Visitors(app.services, signal));
    const profile = openPage((signal) => new MeVisitorsController(app.services, signal));
    const close = () => {
      messages.end();
      profile.end();
    };
    return { lists: [messages.controller.list, profile.controller.visitors], close };
  }

  it('don’t mark new visits as seen if the lists fail to load', async () => {
    app.im.visits.set(2);
    app.network.fault = 'offline';
    const { lists } = openVisitorLists();
    await eventually(() => expect(lists.map(({ failed }) => failed)).toEqual([true, true]));
    expect(app.im.visits.count).toBe(2);
    app.network.repair();
    // Refreshing the first list alone is enough to clear the counter that both share.
    await lists[0]!.refresh();
    expect(app.im.visits.count).toBe(0);
  });

  it('don’t mark new visits as seen if the user closes the lists while they are loading', async () => {
    app.im.visits.set(1);
    const { lists, close } = openVisitorLists();
    close();
    // The lists still finish loading after their pages have ended. That is the point of the case:
    // a completed load must not clear the counter by itself.
    await eventually(() => expect(lists.map(({ loaded }) => loaded)).toEqual([true, true]));
    await waitForUnwantedEffects();
    expect(app.im.visits.count).toBe(1);
  });

  it('are refreshed when the user returns to the app after a long break', async () => {
    const visit = (name: string) => world.backend.visits.record(world.person(name).id, ann.id);
    visit('本');
    const { lists } = openVisitorLists();
    const shown = () =>
      lists.map(({ items }) => items.map(({ nickname, lastVisitTime }) => `${nickname} ${lastVisitTime}`));
    await eventually(() => expect(shown()).toEqual([['本 刚刚'], ['本 刚刚']]));
    // The second visit is recorded through the callback, so it is new on return, while the first
    // has aged by two hours and moves to second place.
    returnAfterTwoHours(() => visit('晨'));
    const updated = ['晨 刚刚', '本 2小时前'];
    await eventually(() => expect(shown()).toEqual([updated, updated]));
  });
});

it('refreshing the list of visitors also updates the number of visitors this month', async () => {
  const { list, statistics } = openPage((signal) => new Visitors(app.services, signal)).controller;
  await eventually(() => expect(statistics.reply?.mthTotalCount).toBe(0));
  world.backend.visits.record(world.person('本').id, ann.id);
  await list.refresh();
  await eventually(() => expect(statistics.reply?.mthTotalCount).toBe(1));
});
