/*
 * Runs the app against a simulated backend and checks which files leave the media cache when a
 * snap is opened or a message is recalled. Each test swaps `mediaCache.remove` for a recorder,
 * lets the backend send and change messages, and polls until the change has reached the app.
 */
import { expect, it } from 'vitest';
import { FlameContent, ImageContent, TextContent } from '@/im/contents';
import { ann, ben, eventually, startWorldForEachTest, world } from '@/test/testWorld';

startWorldForEachTest();

it('the cached photo of a snap (a view-once photo) is deleted when the snap is opened', async () => {
  const app = await world.startApp(ann);
  const removed: string[] = [];
  // Replacing the method after the start works because the eviction looks up `remove` on the cache
  // at each call.
  app.services.device.mediaCache.remove = async (key) => void removed.push(key);
  const { messenger } = world.backend;
  const content = {
    type: FlameContent.type,
    flame: { url: 'https://media.quon.test/flame/20260514/snap.jpg' },
  };
  const { message } = messenger.sendAs(ben.uid, ann.uid, content);
  await eventually(async () => expect(await app.im.conversations.getAll()).toHaveLength(1));
  messenger.actions.openSnap(ann.uid, ben.uid, String(message!.id));
  // The cache key is the URL with its host replaced by "chat".
  await eventually(() => expect(removed).toEqual(['chat/flame/20260514/snap.jpg']));
});

it('recalling a photo deletes the cached file, but recalling a reply to the photo doesn’t', async () => {
  const app = await world.startApp(ann);
  const removed: string[] = [];
  app.services.device.mediaCache.remove = async (key) => void removed.push(key);
  const { messenger } = world.backend;
  const photo = {
    type: ImageContent.type,
    image: { url: 'https://media.quon.test/image/20260514/lake.jpg' },
  };
  const { message: shown } = messenger.sendAs(ann.uid, ben.uid, photo);
  const { message: reply } = messenger.sendAs(ben.uid, ann.uid, {
    type: TextContent.type,
    text: { content: 'wher is that' },
    reply: { message_id: String(shown!.id), message_seq: 1, from_uid: ann.uid, payload: photo },
  });
  const last = async () => (await app.im.conversations.getAll())[0]?.lastMessage;
  await eventually(async () =>
    expect((await last())?.body.reply?.payload).toMatchObject({ type: ImageContent.type }),
  );
  messenger.actions.recall(ben.uid, ann.uid, String(reply!.id));
  await eventually(async () => expect((await last())?.extra.revoke).toBe(true));
  // The recalled reply still quotes the photo's URL, so the photo's key would be here if the
  // eviction also searched the quote.
  expect(removed).toEqual([]);
  messenger.actions.recall(ann.uid, ben.uid, String(shown!.id));
  await eventually(() => expect(removed).toEqual(['chat/image/20260514/lake.jpg']));
});
