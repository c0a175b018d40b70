/*
 * Checks in a simulated world that a visitor list picks up visits made while the app was hidden,
 * and puts the newest visitor first.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { visitorList } from './visitorList';

it('who came while the list lay open for hours stands in it when its user is back', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const [ann, ben, eve] = [world.person('安'), world.person('本'), world.person('夜')];
  const visit = (guest: typeof ben) => world.backend.visits.record(guest.id, ann.id, false);
  visit(ben);
  const { services, enterState } = await world.startApp(ann);
  const { list, leave } = visitorList(services);
  const shown = () => list.items.map(({ userId }) => userId);
  await list.start();
  expect(shown()).toEqual([ben.id]);
  enterState('hidden');
  visit(eve);
  // The clock is an hour ahead (60 * 60,000 ms) only during the resume, so the test needs no real
  // waiting.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await eventually(() => expect(shown()).toEqual([eve.id, ben.id]));
  leave();
});
