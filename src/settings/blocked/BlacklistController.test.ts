/*
 * Tests the list of blocked people in a small world with a backend, three people and Ann's phone.
 * Blocks are made through the same People object that other pages use, and the tests check that
 * the open list follows them. The last test restarts the app offline, where the list can only come
 * from cached replies.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { AppWorld, eventually, type Person, PhoneStorage, type TestApp } from '@/test/testWorld';
import { BlacklistController } from './BlacklistController';

let world: AppWorld;
let ann: Person;
let ben: Person;
let tom: Person;
let phoneStorage: PhoneStorage;
let app: TestApp;

beforeEach(async () => {
  world = await AppWorld.start();
  [ann, ben, tom] = [world.person('安'), world.person('本'), world.person('汤')];
  // Kept outside the app, so that a restarted app gets the same storage as the first one.
  phoneStorage = new PhoneStorage();
  app = await world.openApp(ann, { phoneStorage });
});
afterEach(() => world.end());

/** Opens the page with the people whom Ann has blocked. */
function openBlockList(services: Services) {
  const { controller, uncover } = openController(() => new BlacklistController(services));
  const { list } = controller;
  // `shownIds` is a function, so that each try of `eventually` reads the current list.
  return { list, shownIds: () => list.items.map(({ userId }) => userId), uncover };
}

/** Restarts the app on Ann's phone without a connection. */
async function restartOffline() {
  const { services, tables } = await world.openApp(ann, { phoneStorage, offline: true });
  // Copies the cached server replies from the running app into the restarted one, which can't
  // fetch them itself.
  for (const [key, reply] of await app.tables.api_cache.readAll())
    await tables.api_cache.write(new Map([[key, reply]]));
  return services;
}

describe('the page with blocked people', () => {
  it('shows a person whom the user has just blocked on another page', async () => {
    const people = peopleOf(app.services);
    await people.block(ben.id);
    const { shownIds, uncover } = openBlockList(app.services);
    await eventually(() => expect(shownIds()).toEqual([ben.id]));
    // The user returns to the list before the server has confirmed the block.
    void people.block(tom.id);
    uncover();
    // The latest block comes first, although Ben was loaded before.
    await eventually(() => expect(shownIds()).toEqual([tom.id, ben.id]));
  });

  it('removes a person as soon as they are unblocked', async () => {
    const people = peopleOf(app.services);
    await people.block(ben.id);
    await people.block(tom.id);
    const { shownIds } = openBlockList(app.services);
    await eventually(() => expect(shownIds()).toEqual([tom.id, ben.id]));
    await people.unblock(tom.id);
    // There is no waiting here: the person must be gone by the time `unblock` resolves.
    expect(shownIds()).toEqual([ben.id]);
  });

  it('doesn’t show unblocked people in the cached list when the phone is offline', async () => {
    // Ben is blocked directly in the backend, as if from another device, so this phone learns of
    // it only through the loaded list.
    world.backend.relations.blocks.add(ann.id, ben.id);
    await peopleOf(app.services).block(tom.id);
    const { shownIds } = openBlockList(app.services);
    await eventually(() => expect(shownIds()).toEqual([tom.id, ben.id]));
    await peopleOf(app.services).unblock(tom.id);

    const services = await restartOffline();
    const { list, shownIds: shownOffline } = openBlockList(services);
    // Waits until loading has failed, so that the next check sees what remains on the screen
    // offline. Tom is still in the cached reply's history but must not reappear.
    await eventually(() => expect(list.failed).toBe(true));
    expect(shownOffline()).toEqual([ben.id]);
    // Another device may have unblocked Ben, so a cached list doesn't hide him on other pages.
    expect(peopleOf(services).isHidden(ben.id)).toBe(false);
  });
});
