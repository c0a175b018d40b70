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

it('a picture that was seen without a network stays spent, and the server hears of it later', async () => {
  const [ann, ben] = [world.person('安'), world.person('本')];
  const app = await world.startApp(ann);
  const removed = vi.fn(async (_: string) => {});
  Object.assign(app.services.device, { mediaCache: { remove: removed } });
  const { message } = world.backend.messenger.sendAs(ben.uid, ann.uid, {
    type: 17,
    flame: { url: 'https://media.quon.test/flame/1.jpg' },
  });
  const read = async () => (await app.im.messages.syncChannelMessages({ channelId: ben.uid })).messages[0]!;
  await eventually(async () => expect((await read()).body.type).toBe(17));
  const isKnown = () => world.backend.messenger.chats.log.marksOf(message!.id)?.flamed ?? false;

  app.phone.network = ['none'];
  await eventually(() => expect(app.im.networkOffline).toBe(true));
  vi.spyOn(ImMessage, 'flame').mockResolvedValueOnce(false);
  await app.im.snaps.burn(await read());
  // Nothing of it is left here, whatever an older answer of the server says.
  await eventually(async () => expect(((await read()).body as FlameContent).url).toBe(''));
  expect(removed).toHaveBeenCalledOnce();
  const { channelId, channelType, messageId } = await read();
  await app.im.messages.saveMessageExtras([{ channelId, channelType, messageId, revoker: '' }]);
  expect([(await read()).extra.revoker, isKnown()]).toEqual(['1', false]);

  app.phone.network = ['wifi'];
  await eventually(() => expect(isKnown()).toBe(true));
  await eventually(async () => expect(await app.im.messages.getUnreported()).toEqual([]));
});
