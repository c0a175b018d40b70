import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { banners } from '@/ui_kit/feedback/banners';
import { AppWorld, KeptOnPhone, type Person } from './testWorld';

let world: AppWorld;
let ann: Person;
let ben: Person;

vi.setConfig({ testTimeout: 30_000 });
/** Real sockets take their time on a busy machine. */
const eventually = (check: () => unknown) => vi.waitFor(check, 15_000);

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  ben = world.person('本');
});
afterEach(() => world.end());

it('starts', async () => {
  const { im, shown } = await world.openApp(ann);
  const [one, other] = await Promise.all([im.ensureStarted(), im.ensureStarted()]);
  expect([one, other]).toEqual([true, true]);
  world.say(ben, ann, 'hello');
  await eventually(() => expect(im.totalUnread).toBe(1));
  expect(shown.badge).toBe(1);
  await eventually(() => expect(banners.message).toBeDefined());
  console.log((banners.message!.content as { props: unknown }).props);
});
