/*
 * Checks who gets a signed URL for a photo from a chat, and how long that URL keeps working. Each
 * test gets its own server and two users, sends messages straight through the messenger, then
 * requests a URL as one user and often downloads from it. Uploads come before messages, because a
 * file is linked to a message when the message is announced, and only if its sender may share it.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ExchangeContent, FlameContent } from '@/im/contents';
import { imUidOf } from '../accounts/users';
import { MINUTE } from '../clock';
import { chatBucket } from '../media/media';
import { TestMedia } from '../media/testMedia';
import type { TestUser } from '../testBackend';

let server: TestMedia;
let anna: TestUser;
let ben: TestUser;
beforeEach(async () => {
  server = await TestMedia.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

describe('a snap (a photo that can be viewed once)', () => {
  const key = 'flame/20260514/snap.jpg';
  const content = { type: FlameContent.type, flame: { url: `https://media.quon.test/${key}` } };
  // Runs after the outer hook, so the server and Anna exist. Anna thereby owns the file in all
  // snap tests.
  beforeEach(() => server.upload(anna, `${chatBucket}/${key}`));

  const send = (from: TestUser, to: TestUser) =>
    server.backend.messenger.sendAs(imUidOf(from.id), imUidOf(to.id), content);
  const requestUrl = (user: TestUser) => server.signedUrl(user, key, chatBucket);
  // Returns a promise, so callers must await it or a failure could go unnoticed.
  const cannotOpen = (user: TestUser) =>
    expect(requestUrl(user)).rejects.toMatchObject({ code: Code.NotFound });

  test('can be opened by its receiver', async () => {
    send(anna, ben);
    expect(await server.statusOf(await requestUrl(ben))).toBe(200);
  });

  test('can’t be opened again after the receiver has seen the photo', async () => {
    const { message } = send(anna, ben);
    const url = await requestUrl(ben);
    // The URL was issued before this call, so the 404 shows that opening a snap also ends URLs
    // already handed out.
    server.backend.messenger.actions.openSnap(imUidOf(ben.id), imUidOf(anna.id), String(message!.id));
    expect(await server.statusOf(url)).toBe(404);
  });

  test('can be downloaded again only for two minutes, in case the phone failed to show the photo', async () => {
    send(anna, ben);
    const url = await requestUrl(ben);
    expect(await server.statusOf(url)).toBe(200);
    // The phone may load the picture again if it failed to show it.
    expect(await server.statusOf(url)).toBe(200);
    // The two minutes count from the first download, and the second doesn't extend them. Three
    // minutes is therefore too late for the old URL and for a new one.
    server.clockOffset += 3 * MINUTE;
    expect(await server.statusOf(url)).toBe(403);
    await cannotOpen(ben);
  });

  test('can’t be forwarded by its receiver', async () => {
    send(anna, ben);
    const outsider = server.createUser();
    // Ben didn't upload the file, and a received snap doesn't entitle him to share it, so his
    // message gives no access.
    send(ben, outsider);
    await cannotOpen(outsider);
  });

  test('can’t be opened if somebody other than the sender uploaded the photo', async () => {
    const outsider = server.createUser();
    send(outsider, ben);
    await cannotOpen(ben);
  });
});

test('a photo in a photo swap can be opened only after the other user has sent theirs', async () => {
  const { messenger } = server.backend;
  const swapId = messenger.swaps.start(imUidOf(anna.id), imUidOf(ben.id));
  const sendPhoto = async (from: TestUser, to: TestUser, key: string) => {
    await server.upload(from, `${chatBucket}/${key}`);
    const exchange = { id: swapId, url: `https://media.quon.test/${key}` };
    messenger.sendAs(imUidOf(from.id), imUidOf(to.id), { type: ExchangeContent.type, exchange });
  };

  await sendPhoto(anna, ben, 'flame/20260514/offer.jpg');
  expect(await server.signedUrl(ben, 'flame/20260514/offer.jpg', chatBucket)).toBe('');
  // Anna's photo stays locked for Ben while the state of her message has no `peerId`. His photo
  // with the same swap id completes the exchange.
  await sendPhoto(ben, anna, 'flame/20260514/answer.jpg');
  expect(await server.statusOf(await server.signedUrl(ben, 'flame/20260514/offer.jpg', chatBucket))).toBe(
    200,
  );
});
