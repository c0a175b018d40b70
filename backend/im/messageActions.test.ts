/*
 * Exercises recalls, read receipts and snaps end to end. Each test lets one connected user send a
 * message, has one of the two act on it, and then checks the commands pushed to a user, the
 * changes that syncExtra returns, or the content left in the history. The hooks replace the server
 * and both users for every test, so a shifted clock, changed privacy settings or a block can't
 * affect the next one. In every request, channelId is the uid of the other user, so it differs
 * between sender and receiver.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { FlameContent, TextContent } from '@/im/contents';
import { MINUTE } from '../clock';
import { textsOf } from './testClient';
import {
  historyOf,
  latestContent,
  newCommandsFor,
  type PhoneUser,
  send,
  sendTexts,
  TestPhones,
} from './testPhones';

let server: TestPhones;
let anna: PhoneUser;
let ben: PhoneUser;

beforeEach(async () => {
  server = await TestPhones.start();
  anna = await server.connectUser();
  ben = await server.connectUser();
});
afterEach(() => server.end());

describe('a recalled message', () => {
  test('is stored without its text, and both users are notified', async () => {
    const messageId = await send(anna, ben, 'oops');
    await anna.message.revoke({ channelId: ben.uid, messageId });
    for (const { user, partner } of [
      { user: anna, partner: ben },
      { user: ben, partner: anna },
    ]) {
      // Each user gets the partner's uid as the channel id, so one recall produces two different
      // commands.
      const param = {
        channel_id: partner.uid,
        channel_type: ChannelType.ChannelTypePerson,
        message_id: messageId,
      };
      expect(await newCommandsFor(user)).toEqual([{ cmd: 'MessageRevoke', param }]);
      const { extras } = await user.message.syncExtra({ channelId: partner.uid });
      expect(extras).toMatchObject([{ messageId, revoke: true }]);
      // The history keeps the message's place but sends only its type, because History.info
      // withholds the content of recalled messages.
      expect(await latestContent({ reader: user, partner })).toEqual({ type: TextContent.type });
    }
  });

  test('isn’t delivered to a device that reconnects after the recall', async () => {
    // With the socket gone, both texts have to wait for Ben's device. The recall must take the
    // first one out of that queue.
    ben.phone.socket.destroy();
    const [recalled] = await sendTexts(anna, ben, 'oops', 'better');
    await anna.message.revoke({ channelId: ben.uid, messageId: recalled! });
    const reconnected = await server.join(ben);
    expect(textsOf(await reconnected.settled())).toEqual(['better']);
  });
});

describe('recalling a message', () => {
  test('is allowed only to its sender', async () => {
    const messageId = await send(anna, ben, 'mine');
    // Ben shares the room with Anna, so the message is found and the sender check is what rejects
    // him.
    await expect(ben.message.revoke({ channelId: anna.uid, messageId })).rejects.toMatchObject({
      code: Code.PermissionDenied,
    });
  });

  test('is allowed only within two minutes', async () => {
    const messageId = await send(anna, ben, 'too late');
    server.clockOffset += 3 * MINUTE;
    await expect(anna.message.revoke({ channelId: ben.uid, messageId })).rejects.toMatchObject({
      code: Code.FailedPrecondition,
    });
  });

  test('reports success if the message has already been recalled', async () => {
    const request = { channelId: ben.uid, messageId: await send(anna, ben, 'oops') };
    await anna.message.revoke(request);
    // At three minutes a first recall would fail. The repeat passes because recall looks at
    // revokedBy before it checks the age.
    server.clockOffset += 3 * MINUTE;
    await expect(anna.message.revoke(request)).resolves.toBeDefined();
  });
});

describe('a read receipt', () => {
  test('marks all earlier messages as read', async () => {
    const ids = await sendTexts(anna, ben, 'one', 'two', 'three');
    await ben.message.read({ channelId: anna.uid, messageId: ids[2]! });
    // The first receipt has marked messages 3, 2 and 1. This one stops at once at message 2, which
    // is already read, so Anna gets one command, not two.
    await ben.message.read({ channelId: anna.uid, messageId: ids[1]! });
    expect(await newCommandsFor(anna)).toMatchObject([
      { cmd: 'SyncMessageExtra', param: { channel_id: ben.uid } },
    ]);
    const { extras } = await anna.message.syncExtra({ channelId: ben.uid });
    const readIds = extras.filter(({ read }) => read).map(({ messageId }) => messageId);
    // Messages are marked from newest to oldest, so their versions run opposite to their ids.
    // Sorting makes the comparison independent of that order.
    expect(readIds.sort()).toEqual(ids);
  });

  test('is sent to each device only once', async () => {
    const messageId = await send(anna, ben, 'one');
    await ben.message.read({ channelId: anna.uid, messageId });
    const [receipt] = (await anna.message.syncExtra({ channelId: ben.uid })).extras;
    // Only states with a version greater than the given one count as changes, so passing the
    // receipt's own version leaves nothing.
    const later = await anna.message.syncExtra({ channelId: ben.uid, version: receipt!.version });
    expect(later.extras).toEqual([]);
  });

  test('isn’t sent to strangers if the reader’s settings forbid it', async () => {
    const { users, memberships, relations } = server.backend;
    const { privacy } = users.getExisting(ben.id);
    users.patch(ben.id, { privacy: { ...privacy, disableReadReceiptForStranger: true } });
    memberships.extend(ben.id, { months: 1, level: 1, product: 'gift' });
    const request = { channelId: anna.uid, messageId: await send(anna, ben, 'seen?') };

    await ben.message.read(request);
    // A suppressed receipt also leaves the message unread on the server. That is why the same
    // request can still notify Anna once Ben follows her.
    expect(await newCommandsFor(anna)).toEqual([]);
    relations.follows.add(ben.id, anna.id);
    await ben.message.read(request);
    expect(await newCommandsFor(anna)).toMatchObject([{ cmd: 'SyncMessageExtra' }]);
  });

  test('isn’t sent to a blocked user', async () => {
    const messageId = await send(anna, ben, 'still there?');
    server.backend.relations.blocks.add(ben.id, anna.id);
    // The request itself succeeds; markRead just returns before it changes any state.
    await ben.message.read({ channelId: anna.uid, messageId });
    expect(await newCommandsFor(anna)).toEqual([]);
  });
});

describe('a snap (a photo that can be viewed once)', () => {
  const snap = { type: FlameContent.type, flame: { url: 'https://media/snap.jpg' } };

  test('is stored without its photo after the receiver has viewed it', async () => {
    const messageId = await send(anna, ben, snap);
    await ben.message.flame({ channelId: anna.uid, messageId });
    expect(await newCommandsFor(anna)).toMatchObject([
      { cmd: 'MessageFlamed', param: { message_id: messageId } },
    ]);
    // Comparing the whole JSON string proves that the photo's URL is gone, which a partial match
    // on the type wouldn't.
    expect(await historyOf(ben, anna.uid)).toMatchObject([
      { payloadJson: JSON.stringify({ type: FlameContent.type }), extra: { flamed: true } },
    ]);
  });

  test('can’t be opened after the sender has recalled it', async () => {
    const messageId = await send(anna, ben, snap);
    await anna.message.revoke({ channelId: ben.uid, messageId });
    await expect(ben.message.flame({ channelId: anna.uid, messageId })).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });
});
