/*
 * Plays photo swaps between two simulated phones and checks when a swap can be answered, completes
 * or stays open. Before each test a new server starts, two users connect, and Anna obtains the
 * exchange id that `photo` puts into the messages. The tests then send photos or recall them, and
 * read the outcome back as the users see it: `prepareImageExchange` tells whether somebody can
 * answer, and `syncExtra` shows which messages are linked or recalled.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ExchangeContent } from '@/im/contents';
import { newCommandsFor, type PhoneUser, send, TestPhones } from './testPhones';

let server: TestPhones;
let anna: PhoneUser;
let ben: PhoneUser;

beforeEach(async () => {
  server = await TestPhones.start();
  anna = await server.connectUser();
  ben = await server.connectUser();
});
afterEach(() => server.end());

describe('a photo swap', () => {
  const url = 'seed/photos/dahlia.jpg';
  let exchangeId: string;
  beforeEach(async () => {
    ({ exchangeId } = await anna.channel.prepareImageExchange({ toUserId: ben.id }));
  });

  // The parameter hides the outer `url`, so a test has to pass its path. `exchangeId` is read when
  // the function runs, after `beforeEach` has set it.
  const photo = (url: string) => ({ type: ExchangeContent.type, exchange: { id: exchangeId, url } });
  const canAnswer = async ({ channel }: PhoneUser) =>
    (await channel.prepareImageExchange({ exchangeId })).canSend;

  test('can be answered only by its receiver', async () => {
    // The swap exists but has no offer yet, which counts as `missing`.
    expect(await canAnswer(ben)).toBe(false);
    await send(anna, ben, photo(url));
    expect(await canAnswer(ben)).toBe(true);
    // The offer is open at this point, so only the comparison with the swap's receiver can exclude
    // a third user.
    expect(await canAnswer(await server.connectUser())).toBe(false);
  });

  test('completes when the receiver answers with a photo', async () => {
    const offer = await send(anna, ben, photo(url));
    const answer = await send(ben, anna, photo(url));
    expect(await newCommandsFor(anna)).toMatchObject([
      { cmd: 'SyncImageExchange', param: { initiator_message_id: offer, peer_message_id: answer } },
    ]);
    const { extras } = await anna.message.syncExtra({ channelId: ben.uid });
    expect(extras).toMatchObject([
      { messageId: offer, peerMessageId: answer },
      { messageId: answer, peerMessageId: offer },
    ]);
    // The swap is now `answered`, so it takes no second answer.
    expect(await canAnswer(ben)).toBe(false);
  });

  test('can’t be recalled once both users have seen the photos', async () => {
    await send(anna, ben, photo(url));
    const answer = await send(ben, anna, photo(url));
    await expect(ben.message.revoke({ channelId: anna.uid, messageId: answer })).rejects.toMatchObject({
      code: Code.FailedPrecondition,
    });
  });

  function addRejectedPhoto(path: string): string {
    // Ben is the owner, so that it is the review and not the ownership that disqualifies the
    // photo.
    const object = { owner: ben.id, contentType: 'image/jpeg', size: 1, review: 'refused' } as const;
    server.backend.media.objects.put(path, object);
    return path;
  }

  // The contents are functions because the table is built before `beforeEach` has started the
  // server and set `exchangeId`.
  test.each<[string, () => JsonObject]>([
    ['a missing photo', () => photo('quon-im/gone.jpg')],
    [
      'a photo that was rejected in a review',
      () => photo(addRejectedPhoto('quon-audit-test/ui/rejected.jpg')),
    ],
    [
      'a photo from a chat that was rejected in a review',
      () => photo(addRejectedPhoto('quon-im/rejected.jpg')),
    ],
    ['a photo in a field that the app ignores', () => ({ ...photo(''), id: exchangeId, url })],
  ])('isn’t completed by %s', async (_, createAnswer) => {
    await send(anna, ben, photo(url));
    await send(ben, anna, createAnswer());
    // If the photo had been recorded as the answer, the state would be `answered` and this would
    // be false.
    expect(await canAnswer(ben)).toBe(true);
  });

  async function sendAndRecallOffer(): Promise<void> {
    const offer = await send(anna, ben, photo(url));
    await anna.message.revoke({ channelId: ben.uid, messageId: offer });
    // Takes the commands caused by the recall, so that a later call returns only what follows.
    await newCommandsFor(anna);
  }

  test('can’t be answered after the sender has recalled their photo', async () => {
    await sendAndRecallOffer();
    expect(await canAnswer(ben)).toBe(false);
  });

  test('automatically recalls an answer that was sent after the first photo was recalled', async () => {
    await sendAndRecallOffer();
    const answer = await send(ben, anna, photo(url));
    // The list must match in length too, so this also proves that no `SyncImageExchange` was sent.
    expect(await newCommandsFor(anna)).toMatchObject([{ cmd: 'SyncMessageExtra' }]);
    const { extras } = await ben.message.syncExtra({ channelId: anna.uid });
    expect(extras.find(({ messageId }) => messageId === answer)).toMatchObject({ revoke: true });
  });
});
