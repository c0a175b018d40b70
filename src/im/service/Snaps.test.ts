/*
 * Checks how opening a snap combines the server's permission, the stored record and the deletion
 * that follows. Before each test, Ben sends Ann one snap through the fake backend, and the setup
 * waits until her app can read it. The tests then call `open` and look at its result or read the
 * record again, with single calls mocked to fail where needed.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ImMessage } from '@/api/client/im';
import { isOpened } from '@/im/client/store/records';
import { FlameContent } from '@/im/contents';
import { ann, ben, eventually, startWorldForEachTest, type TestApp, world } from '@/test/testWorld';

let app: TestApp;
/** The keys of the cached pictures that were deleted. */
let removed: string[];
/** The id of Ben's snap on the server. */
let snapId: string;

startWorldForEachTest();
beforeEach(async () => {
  app = await world.startApp(ann);
  removed = [];
  const remove = async (key: string) => void removed.push(key);
  Object.assign(app.services.device, { mediaCache: { remove } });
  const flame = { url: 'https://media.quon.test/flame/1.jpg' };
  const sent = world.backend.messenger.sendAs(ben.uid, ann.uid, { type: FlameContent.type, flame });
  snapId = String(sent.message!.id);
  // `readSnap` yields undefined until the snap arrives, because its `!` checks nothing at runtime.
  await eventually(async () => expect(await readSnap()).toBeDefined());
});

const readSnap = async () => (await app.im.messages.syncChannelMessages({ channelId: ben.uid })).messages[0]!;

describe('a snap (a photo that can be viewed only once)', () => {
  it('is deleted from the phone as soon as the user has opened it', async () => {
    expect(await app.im.snaps.open(await readSnap())).toBe(true);
    // `open` doesn't wait for the deletion, which runs from the `messageRefreshed` event, so poll
    // for it.
    await eventually(async () => expect((await readSnap()).body).toMatchObject({ url: '' }));
    expect(removed).toHaveLength(1);
  });

  it('stays unopened if the server can’t be reached', async () => {
    const snap = await readSnap();
    // With this answer, `open` returns before it saves anything, so the record must stay equal to
    // the earlier copy.
    vi.spyOn(ImMessage, 'flame').mockResolvedValueOnce(false);
    expect(await app.im.snaps.open(snap)).toBe(false);
    expect(await readSnap()).toEqual(snap);
  });

  it('is shown even if the phone can’t store that the snap was opened', async () => {
    const snap = await readSnap();
    vi.spyOn(app.im.messages, 'saveMessageExtras').mockRejectedValueOnce(new Error('Disk full'));
    expect(await app.im.snaps.open(snap)).toBe(true);
  });

  it('stays marked as opened when the server sends outdated data', async () => {
    const { channelId, channelType, messageId } = await readSnap();
    await app.im.snaps.open(await readSnap());
    await app.im.messages.saveMessageExtras([{ channelId, channelType, messageId, revoker: '' }]);
    expect(isOpened(await readSnap())).toBe(true);
  });

  it('can’t be opened if the user has already opened it on another device', async () => {
    const snap = await readSnap();
    // `snap` was read before this, and `open` takes only ids from it: the refusal has to come from
    // the server's answer.
    world.backend.messenger.actions.openSnap(ann.uid, ben.uid, snapId, 'another phone');
    expect(await app.im.snaps.open(snap)).toBe(false);
  });
});
