/*
 * Checks the chat server over real TCP connections: who may log in, when a connection is closed,
 * and how messages are numbered, stored and delivered. Before each test the hooks start a new
 * server and create two users in shared variables, so the tests depend on running one after
 * another. A test joins clients, sends texts and waits for the next packet of a type. To show that
 * something did not arrive, it compares the whole list from `settled`.
 */
import { connect } from 'node:net';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { encodeFrame } from '@/im/client/wire/codec';
import { ACCEPTED, MessageFlag, PacketType } from '@/im/client/wire/packets';
import { SECOND } from '../clock';
import { MAX_WAITING_BYTES } from './devices';
import { type ChatUser, TestChats } from './testChats';
import { type Login, TestClient, textsOf } from './testClient';
import { textContent } from './textContent';

/**
 * For the frames that tests encode by hand. Clients that join in the usual way don't use it.
 */
const PROTOCOL_VERSION = 4;

let server: TestChats;
let anna: ChatUser;
let ben: ChatUser;

// The users are only created here, not connected, so that each test can choose the login, the
// protocol version and the moment of connecting.
beforeEach(async () => {
  server = await TestChats.start();
  anna = server.createUser();
  ben = server.createUser();
});
// Real timers come back first: if closing the server waited for a faked timeout, nobody would
// advance it and the hook would hang. Being in the hook, this also happens after a failed test.
afterEach(async () => {
  vi.useRealTimers();
  await server.end();
});

describe('a connection to the chat server', () => {
  // The logins are functions because the table is built while the tests are being collected,
  // before `beforeEach` has assigned the users. In the row with the extra zero, a uid like
  // "quon-12" becomes "quon-012", which is the same number but not the same uid.
  test.each<[string, () => Login]>([
    ['another user’s token', () => ({ ...anna, token: ben.token })],
    ['no token', () => ({ ...anna, token: '' })],
    ['an unknown uid', () => ({ ...anna, uid: 'quon-999999' })],
    ['a uid that has an extra zero', () => ({ ...anna, uid: anna.uid.replace('-', '-0') })],
    ['the uid of a system account', () => ({ ...anna, uid: systemAccounts.admin })],
  ])('is rejected with %s', async (_, createLogin) => {
    const client = await TestClient.open(server.address, createLogin());
    // Accepts whatever reason the server gives, as long as it isn't a success. The connection must
    // then end as well.
    expect((await client.next(PacketType.connack)).reasonCode).not.toBe(ACCEPTED);
    await client.closed();
  });

  test('is rejected for a banned user', async () => {
    // The login stays Anna's own, so the ban alone is what can cause the rejection.
    server.backend.bans.set(anna.id, 'account', { reason: 'spam' });
    const client = await TestClient.open(server.address, anna);
    expect((await client.next(PacketType.connack)).reasonCode).not.toBe(ACCEPTED);
    await client.closed();
  });

  test('works with an older version of the protocol', async () => {
    // One client speaks version 2 and the other the default, and messages go both ways, so that
    // reading and writing the old format are both covered.
    const oldClient = await server.join({ ...anna, version: 2 });
    const newClient = await server.join(ben);
    newClient.send(anna.uid, textContent('to the old client'));
    expect(textsOf([await oldClient.next(PacketType.recv)])).toEqual(['to the old client']);
    oldClient.send(ben.uid, textContent('from the old client'));
    expect(textsOf([await newClient.next(PacketType.recv)])).toEqual(['from the old client']);
  });

  // These rows can hold their bytes directly, as they need none of the users from the hook.
  test.each([
    [
      'a packet other than CONNECT',
      encodeFrame({ type: PacketType.recvack, flags: 0, messageId: '1', messageSeq: 1 }, PROTOCOL_VERSION),
    ],
    ['an invalid packet', Uint8Array.of(0)],
    ['an oversized CONNECT', Uint8Array.of(0x10, 0xff, 0xff, 0x7f, ...new Uint8Array(5000))],
  ])('is closed if it starts with %s', async (_, bytes) => {
    const [host, port] = server.address.split(':');
    // A bare socket, because these bytes don't form a proper login.
    const socket = connect(Number(port), host);
    // Node throws an `error` event that has no listener. The server may reset the connection while
    // bytes are still on their way, and that must not fail the test.
    socket.on('error', () => {});
    socket.write(bytes);
    // The only check: if the server keeps the connection open, the test runs into its timeout.
    await new Promise((resolve) => socket.on('close', resolve));
  });

  test('is closed after three minutes without a ping', async () => {
    // Only timeouts are faked, so the sockets keep working in real time. This has to come before
    // joining, since a timeout set earlier would follow the real clock.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const client = await server.join(anna);
    // 170 seconds are just below the limit of 180. Twice 170 makes 340, so the connection survives
    // only if a ping starts the time anew. The 181 seconds at the end exceed the limit.
    vi.advanceTimersByTime(170 * SECOND);
    await client.ping();
    vi.advanceTimersByTime(170 * SECOND);
    await client.ping();
    vi.advanceTimersByTime(181 * SECOND);
    await client.closed();
  });

  test('is closed when the client sends a message with a wrong signature', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    // Written straight to the socket with a made-up `msgKey`, which the client's `send` takes no
    // argument for.
    const forged = {
      type: PacketType.send,
      flags: MessageFlag.unread,
      setting: 0,
      clientSeq: 2,
      clientMsgNo: 'forged',
      channelId: ben.uid,
      channelType: ChannelType.ChannelTypePerson,
      expire: 0,
      msgKey: '0'.repeat(32),
      topic: '',
      payload: 'AAAAAAAAAAAAAAAAAAAAAA==',
    } as const;
    annasClient.socket.write(encodeFrame(forged, PROTOCOL_VERSION));
    await annasClient.closed();
    // Closing the connection isn't enough: the message must not have reached Ben either.
    expect(textsOf(await bensClient.settled())).toEqual([]);
  });

  test('is closed if the client reads incoming messages too slowly', async () => {
    const slowUser = server.createUser();
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    const slowClient = await server.join(slowUser);
    // With nobody reading, data piles up on the way and then in the server.
    slowClient.socket.pause();
    const longText = 'x'.repeat(30_000);
    // Rounded up, so that the texts alone add up to at least the limit. A limit of 100,000 bytes
    // would take four messages, 120,000 characters in all.
    const messageCount = Math.ceil(MAX_WAITING_BYTES / longText.length);
    for (let n = 0; n < messageCount; n++) annasClient.send(slowUser.uid, textContent(longText));
    // Sent last on the same connection, so its arrival at Ben's shows that the slow client didn't
    // hold up the others.
    annasClient.send(ben.uid, textContent('quick'));
    expect(textsOf([await bensClient.next(PacketType.recv)])).toEqual(['quick']);
    expect(server.backend.messenger.chats.devices.of(slowUser.uid)).toEqual([]);
    // The client has to read again to notice that its connection has ended.
    slowClient.socket.resume();
    await slowClient.closed();
  });
});

describe('a message', () => {
  test('gets the next sequence number in its chat, no matter which user sends the message', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('one'));
    // Waits for the acknowledgement, since nothing orders packets that arrive over two different
    // connections.
    const first = await annasClient.next(PacketType.sendack);
    bensClient.send(anna.uid, textContent('two'));
    const second = await bensClient.next(PacketType.sendack);
    expect([first.messageSeq, second.messageSeq]).toEqual([1, 2]);
    expect(second.messageId).not.toBe(first.messageId);
  });

  test('gets the next sequence number in its chat even after a restart of the server', async () => {
    const before = await server.join(anna);
    before.send(ben.uid, textContent('one'));
    await before.next(PacketType.sendack);

    await server.restart();

    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    // Sequence number 2 is possible only if the count outlived the restart, as this server process
    // state has seen no earlier message in the chat.
    bensClient.send(anna.uid, textContent('two'));
    const { messageId } = await bensClient.next(PacketType.sendack);
    expect(await annasClient.next(PacketType.recv)).toMatchObject({
      messageId,
      messageSeq: 2,
      fromUID: ben.uid,
    });
  });

  test('is stored and delivered only once if the client sends it twice', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('once'), 'number-1');
    annasClient.send(ben.uid, textContent('once'), 'number-1');
    const first = await annasClient.next(PacketType.sendack);
    // The repeated message is answered with the same acknowledgement, so a client that missed the
    // first one still learns the id and the number.
    expect(await annasClient.next(PacketType.sendack)).toEqual(first);
    expect(textsOf(await bensClient.settled())).toEqual(['once']);
  });

  test('isn’t stored twice if the client sends it again after a restart of the server', async () => {
    const before = await server.join(anna);
    before.send(ben.uid, textContent('once'), 'number-1');
    const first = await before.next(PacketType.sendack);

    await server.restart();

    const after = await server.join(anna);
    after.send(ben.uid, textContent('once'), 'number-1');
    // Equal to the answer from before the restart, so the client's number must have been kept
    // along with the message.
    expect(await after.next(PacketType.sendack)).toEqual(first);
  });

  test('is stored even if another user has already used the same client-generated id', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('Anna’s'), 'number-1');
    await annasClient.next(PacketType.sendack);
    bensClient.send(anna.uid, textContent('Ben’s'), 'number-1');
    // A 2 means that Ben's message was stored as a new one: the client's numbers are compared per
    // sender, not per chat.
    expect((await bensClient.next(PacketType.sendack)).messageSeq).toBe(2);
  });

  test('is stored even if the sender’s app sets the `noPersist` flag', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('fleeting'), 'number-1', MessageFlag.noPersist);
    // The sequence number shows that the message took its place in the chat in spite of the flag.
    expect(await annasClient.next(PacketType.sendack)).toMatchObject({ messageSeq: 1 });
    expect(textsOf([await bensClient.next(PacketType.recv)])).toEqual(['fleeting']);
  });

  test('reaches only the group members in its "visibles" list', async () => {
    const carl = server.createUser();
    server.createGroup('group-1', [anna, ben, carl]);
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    const carlsClient = await server.join(carl);
    annasClient.send('group-1', { ...textContent('for Carl'), visibles: [carl.uid] });
    annasClient.send('group-1', textContent('for all'));
    // Both messages are acknowledged before the members' lists are compared, so neither can still
    // be waiting in the server.
    await annasClient.next(PacketType.sendack);
    await annasClient.next(PacketType.sendack);
    expect(textsOf(await bensClient.settled())).toEqual(['for all']);
    expect(textsOf(await carlsClient.settled())).toEqual(['for Carl', 'for all']);
  });
});
