import { afterEach, beforeEach, expect, it } from 'vitest';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { AppWorld, eventually, PhoneStorage } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
import { BlacklistController } from './BlacklistController';

let world: AppWorld;
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

it('adds people to the block list whom the user has blocked on another page', async () => {
  const [ann, ben, tom] = [world.person('安'), world.person('本'), world.person('汤')];
  const { services } = await world.openApp(ann);
  await peopleOf(services).block(ben.id);
  const { controller, uncover } = openController(() => new BlacklistController(services));
  const ids = () => controller.list.items.map(({ userId }) => userId);
  await eventually(() => expect(ids()).toEqual([ben.id]));
  // The user returns before the server has confirmed the block.
  void peopleOf(services).block(tom.id);
  uncover();
  await eventually(() => expect(ids()).toEqual([tom.id, ben.id]));
});

it('shows the cached block list offline, but doesn’t hide its people elsewhere because of it', async () => {
  const [ann, ben, tom] = [world.person('安'), world.person('本'), world.person('汤')];
  const phoneStorage = new PhoneStorage();
  const listOf = (services: Services) =>
    openController(() => new BlacklistController(services)).controller.list;
  const idsIn = (list: ReturnType<typeof listOf>) => list.items.map(({ userId }) => userId);

  const { services, tables } = await world.openApp(ann, { phoneStorage });
  await world.call(Blacklist, ann).add({ sourceId: ben.id });
  await peopleOf(services).block(tom.id);
  const list = listOf(services);
  await eventually(() => expect(idsIn(list)).toEqual([tom.id, ben.id]));
  await peopleOf(services).unblock(tom.id);
  expect(idsIn(list)).toEqual([ben.id]);

  const next = await world.openApp(ann, { phoneStorage, offline: true });
  for (const [key, text] of await tables.api_cache.readAll())
    await next.tables.api_cache.write(new Map([[key, text]]));
  const cached = listOf(next.services);
  await eventually(() => expect([idsIn(cached), cached.failed]).toEqual([[ben.id], true]));
  expect(peopleOf(next.services).isHidden(ben.id)).toBe(false);
});
