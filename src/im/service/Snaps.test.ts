import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ImMessage } from '@/api/client/im';
import type { FlameContent } from '@/im/contents';
import { AppWorld, eventually } from './testWorld';

let world: AppWorld;

vi.setConfig({ testTimeout: 30_000 });
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

it('a snap can be opened once, on one device, and is then deleted from the phone', async () => {
  const [ann, ben] = [world.person('安'), world.person('本')];
  const app = await world.startApp(ann);
  const removed = vi.fn(async (_: string) => {});
  Object.assign(app.services.device, { mediaCache: { remove: removed } });
  const { actions } = world.backend.messenger;
  const snaps = ['1', '2'].map((name) => {
    const flame = { url: `https://media.quon.test/flame/${name}.jpg` };
    return world.backend.messenger.sendAs(ben.uid, ann.uid, { type: 17, flame }).message!;
  });
  const read = async () => (await app.im.messages.syncChannelMessages({ channelId: ben.uid })).messages;
  await eventually(async () => expect(await read()).toHaveLength(2));
  const [first, second] = await read();

  vi.spyOn(ImMessage, 'flame').mockResolvedValueOnce(false);
  expect(await app.im.snaps.open(first!)).toBe(false);
  expect(await read()).toEqual([first, second]);

  expect(await app.im.snaps.open(first!)).toBe(true);
  await eventually(async () => expect(((await read())[0]!.body as FlameContent).url).toBe(''));
  expect(removed).toHaveBeenCalledOnce();
  // An outdated reply of the server doesn't make the snap available again.
  const { channelId, channelType, messageId } = first!;
  await app.im.messages.saveMessageExtras([{ channelId, channelType, messageId, revoker: '' }]);
  expect((await read())[0]!.extra.revoker).toBe('1');

  actions.openSnap(ann.uid, ben.uid, String(snaps[1]!.id), 'another phone');
  expect(await app.im.snaps.open(second!)).toBe(false);
});
