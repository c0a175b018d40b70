/*
 * Connects protocol-level clients to a server to check how packets reach a user's devices: which
 * login displaces which, what is sent again after a reconnect, and how server commands arrive.
 * Each login has a device ID and a kind, so spreading `anna` with other values gives the same user
 * another device. Several tests await a ping before the next step. The server handles one
 * connection's packets in order, so the answer shows that the earlier ones were processed.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { MessageFlag, PacketType } from '@/im/client/wire/packets';
import { SECOND } from '../clock';
import { MAX_UNSENT_BYTES } from './connection';
import { LOGGED_IN_ELSEWHERE } from './devices';
import { type ChatUser, TestChats } from './testChats';
import { commandsOf, type Login, textsOf } from './testClient';
import { textContent } from './textContent';

/** Device kinds of the protocol. The app sends `PHONE`. */
const PHONE = 0;
const COMPUTER = 1;

let server: TestChats;
let anna: ChatUser;
let ben: ChatUser;

beforeEach(async () => {
  server = await TestChats.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(() => server.end());

describe('a device', () => {
  test('is disconnected by a login on another device of the same type, such as a second phone', async () => {
    const oldPhone = await server.join({ ...anna, deviceID: 'old', deviceFlag: PHONE });
    const computer = await server.join({ ...anna, deviceID: 'desk', deviceFlag: COMPUTER });
    await server.join({ ...anna, deviceID: 'new', deviceFlag: PHONE });
    expect((await oldPhone.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
    await oldPhone.closed();
    expect(await computer.settled()).toEqual([]);
  });

  test('keeps only the newest window connected when the user opens the app in two windows', async () => {
    // Both windows use the same device ID, so they share one `Device`, and attaching the second
    // connection disconnects the first. In the test above, two separate devices of one kind
    // compete.
    const login = { ...anna, deviceID: 'desk', deviceFlag: COMPUTER };
    const firstWindow = await server.join(login);
    await server.join(login);
    expect((await firstWindow.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
  });

  test('receives copies of the messages that the user sends on other devices', async () => {
    const phone = await server.join(anna);
    const computer = await server.join({ ...anna, deviceID: 'desk', deviceFlag: COMPUTER });
    phone.send(ben.uid, textContent('from my phone'));
    await phone.next(PacketType.sendack);
    const copy = await computer.next(PacketType.recv);
    expect(copy).toMatchObject({ fromUID: anna.uid, channelId: ben.uid });
    expect(copy.flags & MessageFlag.unread).toBe(0);
    expect(textsOf(await phone.settled())).toEqual([]);
  });

  test('receives unacknowledged messages again after reconnecting, followed by newer messages', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    for (const word of ['one', 'two', 'three']) annasClient.send(ben.uid, textContent(word));
    // Only 'one' is acknowledged. 'two' and 'three' remain unacknowledged, and a reconnect puts
    // such packets in front of the queue, so they precede 'four'.
    bensClient.acknowledge(await bensClient.next(PacketType.recv));
    // Without this wait, destroying the socket could discard the acknowledgement, and 'one' would
    // be sent again.
    await bensClient.ping();
    bensClient.socket.destroy();
    annasClient.send(ben.uid, textContent('four'));
    await annasClient.ping();

    const reconnected = await server.join(ben);
    annasClient.send(ben.uid, textContent('five'));
    await annasClient.ping();
    expect(textsOf(await reconnected.settled())).toEqual(['two', 'three', 'four', 'five']);
  });

  test('receives new messages even after missing more than a connection can send at once', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    bensClient.socket.destroy();
    // Each character takes three bytes in UTF-8, so a text has 90,000 bytes and the loop below
    // sends 187 of them. With Base64 and overhead, a packet counts as about 120,000 bytes. The
    // waiting limit of 4 MiB is therefore passed after about 35 messages, and the device is
    // dropped with its queue.
    const longText = '你'.repeat(30_000);
    // Twice the limit, because the operating system buffers a part of the messages.
    const messageCount = Math.ceil((2 * MAX_UNSENT_BYTES) / Buffer.byteLength(longText));
    for (let n = 0; n < messageCount; n++) annasClient.send(ben.uid, textContent(longText));
    await annasClient.ping();

    const reconnected = await server.join(ben);
    await reconnected.ping();
    annasClient.send(ben.uid, textContent('back?'));
    await annasClient.ping();
    // Only the last text is checked, because earlier ones may have been dropped.
    expect(textsOf(await reconnected.settled()).at(-1)).toBe('back?');
  });
});

describe('after a login on a new phone, the user’s old phone', () => {
  /** Opening the app starts a new session. */
  const openApp = (deviceID: string): Login => {
    // Gives each session a later start than the one before, so that it is clear which phone was
    // opened last.
    server.clockOffset += SECOND;
    return { ...anna, deviceID, token: server.backend.messenger.tokens.start(anna.id) };
  };

  test('can’t disconnect the new phone by reconnecting automatically', async () => {
    const oldPhone = openApp('old');
    await server.join(oldPhone);
    const phoneInUse = await server.join(openApp('new'));
    // Reuses the earlier login with its old token, which makes this an automatic reconnect and not
    // a new opening of the app.
    const returned = await server.join(oldPhone);
    expect((await returned.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
    expect(await phoneInUse.settled()).toEqual([]);
  });

  test('disconnects the new phone if the user opens the app on the old one', async () => {
    const phoneInUse = await server.join(openApp('new'));
    await server.join(openApp('old'));
    expect((await phoneInUse.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
  });

  test('can reconnect automatically once the user has logged out on the new phone', async () => {
    const oldPhone = openApp('old');
    // This session starts after the old phone's, so it has priority until its token is ended
    // below.
    const newPhone = openApp('new');
    await server.join(newPhone);
    server.backend.messenger.tokens.end(newPhone.token);
    const returned = await server.join(oldPhone);
    expect(await returned.settled()).toEqual([]);
  });
});

describe('a command from the server to the app', () => {
  test('reaches all connected devices of a user immediately', async () => {
    const devices = [
      await server.join(anna),
      await server.join({ ...anna, deviceID: 'desk', deviceFlag: COMPUTER }),
    ];
    server.backend.messenger.command(anna.id, CmdType.SyncFollow, { imUid: ben.uid });
    for (const device of devices) {
      const packet = await device.next(PacketType.recv);
      expect(packet).toMatchObject({ flags: MessageFlag.noPersist, fromUID: systemAccounts.admin });
      expect(commandsOf([packet])).toEqual([{ cmd: 'SyncFollow', param: { imUid: ben.uid } }]);
    }
  });

  test('reaches an offline device when it reconnects', async () => {
    server.backend.messenger.command(anna.id, CmdType.SyncFollow, { imUid: ben.uid });
    // The restart discards the devices and queues in memory, so the command can only come from the
    // store.
    await server.restart();
    const device = await server.join(anna);
    // The device is told to sync and doesn't get `SyncFollow` itself in this packet.
    expect(commandsOf([await device.next(PacketType.recv)])).toEqual([{ cmd: 'SyncCmd', param: {} }]);
  });
});
