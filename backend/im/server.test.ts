import { connect } from 'node:net';
import type { JsonObject } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ChannelType, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { encodeFrame } from '@/im/client/wire/codec';
import { ACCEPTED, MessageFlag, PacketType } from '@/im/client/wire/packets';
import {
  AlbumApplyContent,
  AlbumUnlockedContent,
  CmdContent,
  ExchangeContent,
  OperationContent,
  SysTextContent,
  TextContent,
} from '@/im/contents';
import { SECOND } from '../clock';
import { LOGGED_IN_ELSEWHERE } from './devices';
import { SendReason } from './rules';
import { TestChats } from './testChats';
import { commandsOf, type Login, TestClient, textsOf } from './testClient';
import { textContent } from './textContent';

const PROTOCOL_VERSION = 4;
/** Device kinds of the protocol. The app sends `PHONE`. */
const PHONE = 0;
const COMPUTER = 1;

let server: TestChats;
let anna: ReturnType<TestChats['createUser']>;
let ben: ReturnType<TestChats['createUser']>;

beforeEach(async () => {
  server = await TestChats.start();
  anna = server.createUser();
  ben = server.createUser();
});
afterEach(async () => {
  vi.useRealTimers();
  await server.end();
});

function createGroup(id: string, members: { uid: string }[]): void {
  const uids = members.map(({ uid }) => uid);
  server.backend.messenger.chats.groups.put({ id, name: 'Hikers', logo: '', members: uids });
}

describe('a connection to the chat server', () => {
  test.each<[string, () => Login]>([
    ['another user’s token', () => ({ ...anna, token: ben.token })],
    ['no token', () => ({ ...anna, token: '' })],
    ['an unknown uid', () => ({ ...anna, uid: 'quon-999999' })],
    ['a uid that is written differently', () => ({ ...anna, uid: anna.uid.replace('-', '-0') })],
    ['the uid of a system account', () => ({ ...anna, uid: systemAccounts.admin })],
  ])('is rejected with %s', async (_, createLogin) => {
    const client = await TestClient.open(server.address, createLogin());
    expect((await client.next(PacketType.connack)).reasonCode).not.toBe(ACCEPTED);
    await client.closed();
  });

  test('is rejected for a banned user', async () => {
    server.backend.bans.set(anna.id, 'account', { reason: 'spam' });
    const client = await TestClient.open(server.address, anna);
    expect((await client.next(PacketType.connack)).reasonCode).not.toBe(ACCEPTED);
    await client.closed();
  });

  test('works with an older version of the protocol', async () => {
    const oldClient = await server.join({ ...anna, version: 2 });
    const newClient = await server.join(ben);
    newClient.send(anna.uid, textContent('to the old client'));
    expect(textsOf([await oldClient.next(PacketType.recv)])).toEqual(['to the old client']);
    oldClient.send(ben.uid, textContent('from the old client'));
    expect(textsOf([await newClient.next(PacketType.recv)])).toEqual(['from the old client']);
  });

  test.each([
    [
      'another packet than CONNECT',
      encodeFrame({ type: PacketType.recvack, flags: 0, messageId: '1', messageSeq: 1 }, PROTOCOL_VERSION),
    ],
    ['an invalid packet', Uint8Array.of(0)],
    ['an oversized CONNECT', Uint8Array.of(0x10, 0xff, 0xff, 0x7f, ...new Uint8Array(5000))],
  ])('is closed if it starts with %s', async (_, bytes) => {
    const [host, port] = server.address.split(':');
    const socket = connect(Number(port), host);
    socket.on('error', () => {});
    socket.write(bytes);
    await new Promise((resolve) => socket.on('close', resolve));
  });

  test('is closed after three minutes without a ping', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const client = await server.join(anna);
    vi.advanceTimersByTime(170 * SECOND);
    await client.ping();
    vi.advanceTimersByTime(170 * SECOND);
    await client.ping();
    vi.advanceTimersByTime(181 * SECOND);
    await client.closed();
  });

  test('is closed when the client sends a message that is signed with another key', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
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
    expect(textsOf(await bensClient.settled())).toEqual([]);
  });

  test('is closed if the client reads too slowly, and doesn’t delay the messages of others', async () => {
    const slowUser = server.createUser();
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    const slowClient = await server.join(slowUser);
    slowClient.socket.pause();
    for (let n = 0; n < 160; n++) annasClient.send(slowUser.uid, textContent('x'.repeat(30_000)));
    annasClient.send(ben.uid, textContent('quick'));
    expect(textsOf([await bensClient.next(PacketType.recv)])).toEqual(['quick']);
    expect(server.backend.messenger.chats.devices.of(slowUser.uid)).toEqual([]);
    slowClient.socket.resume();
    await slowClient.closed();
  });
});

describe('a message', () => {
  test('gets the next number in its chat, whichever of the two users sends it', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('one'));
    const first = await annasClient.next(PacketType.sendack);
    bensClient.send(anna.uid, textContent('two'));
    const second = await bensClient.next(PacketType.sendack);
    expect([first.messageSeq, second.messageSeq]).toEqual([1, 2]);
    expect(second.messageId).not.toBe(first.messageId);
  });

  test('gets the next number in its chat even after a restart of the server', async () => {
    const before = await server.join(anna);
    before.send(ben.uid, textContent('one'));
    await before.next(PacketType.sendack);

    await server.restart();

    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    bensClient.send(anna.uid, textContent('two'));
    const { messageId } = await bensClient.next(PacketType.sendack);
    expect(await annasClient.next(PacketType.recv)).toMatchObject({
      messageId,
      messageSeq: 2,
      fromUID: ben.uid,
    });
  });

  test('is stored and delivered once if the client sends it again', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('once'), 'number-1');
    annasClient.send(ben.uid, textContent('once'), 'number-1');
    const first = await annasClient.next(PacketType.sendack);
    expect(await annasClient.next(PacketType.sendack)).toEqual(first);
    expect(textsOf(await bensClient.settled())).toEqual(['once']);
  });

  test('is stored once even if the server restarts before the client sends it again', async () => {
    const before = await server.join(anna);
    before.send(ben.uid, textContent('once'), 'number-1');
    const first = await before.next(PacketType.sendack);

    await server.restart();

    const after = await server.join(anna);
    after.send(ben.uid, textContent('once'), 'number-1');
    expect(await after.next(PacketType.sendack)).toEqual(first);
  });

  test('is stored even if another user’s message has the same client message number', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('Anna’s'), 'number-1');
    await annasClient.next(PacketType.sendack);
    bensClient.send(anna.uid, textContent('Ben’s'), 'number-1');
    expect((await bensClient.next(PacketType.sendack)).messageSeq).toBe(2);
  });

  test('is stored even if the sender’s client asks not to store it', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    annasClient.send(ben.uid, textContent('fleeting'), 'number-1', MessageFlag.noPersist);
    expect(await annasClient.next(PacketType.sendack)).toMatchObject({ messageSeq: 1 });
    expect(textsOf([await bensClient.next(PacketType.recv)])).toEqual(['fleeting']);
  });

  test('in a group reaches only the members in its "visibles" list, if it has one', async () => {
    const carl = server.createUser();
    createGroup('group-1', [anna, ben, carl]);
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    const carlsClient = await server.join(carl);
    annasClient.send('group-1', { ...textContent('for Carl'), visibles: [carl.uid] });
    annasClient.send('group-1', textContent('for all'));
    await annasClient.next(PacketType.sendack);
    await annasClient.next(PacketType.sendack);
    expect(textsOf(await bensClient.settled())).toEqual(['for all']);
    expect(textsOf(await carlsClient.settled())).toEqual(['for Carl', 'for all']);
  });
});

const { accepted, againstPolicy, refusedByReceiver, strangerLimitReached } = SendReason;

/** Sends a message, and returns the reason code of the server's answer. */
async function reasonFor(
  content: JsonObject,
  to: string,
  from: Login = anna,
  clientMsgNo?: string,
): Promise<number> {
  const client = await server.join(from);
  client.send(to, content, clientMsgNo);
  const acknowledgement = await client.next(PacketType.sendack);
  if (acknowledgement.reasonCode !== accepted)
    expect(acknowledgement).toMatchObject({ messageId: '0', messageSeq: 0 });
  client.socket.destroy();
  return acknowledgement.reasonCode;
}
const hello = textContent('hello');

const withPrivacy = (privacy: { onlyAcceptVerifiedUserMsg?: boolean; onlyOneMsgFromStranger?: boolean }) =>
  server.createUser({
    privacy: {
      onlyAcceptVerifiedUserMsg: false,
      onlyOneMsgFromStranger: false,
      disableReadReceiptForStranger: false,
      StealthMode: false,
      ...privacy,
    },
  });

describe('the chat server rejects', () => {
  test.each<[string, JsonObject | []]>([
    ['an operation card', { type: OperationContent.type }],
    ['a system text', { type: SysTextContent.type }],
    ['a command', { type: CmdContent.type, cmd: 'Block' }],
    ['a text that differs by language', { ...textContent('hi'), english: textContent('bye') }],
    ['content without a type', { text: 'no type' }],
    ['content that isn’t an object', []],
    ['a text that is longer than the app allows', textContent('a'.repeat(40_000))],
  ])('%s', async (_, content) => {
    expect(await reasonFor(content as JsonObject, ben.uid)).toBe(againstPolicy);
  });

  test('a message with an overlong client message number', async () => {
    expect(await reasonFor(hello, ben.uid, anna, '1'.repeat(60_000))).toBe(againstPolicy);
  });
});

describe('the chat server', () => {
  test('accepts a text of a thousand Chinese characters', async () => {
    expect(await reasonFor(textContent('字'.repeat(1000)), ben.uid)).toBe(accepted);
  });

  test('accepts messages to support, but to no other system account', async () => {
    expect(await reasonFor(hello, systemAccounts.support)).toBe(accepted);
    expect(await reasonFor(hello, systemAccounts.admin)).toBe(refusedByReceiver);
  });

  test.each<[string, JsonObject]>([
    ['an object as id', { id: { toString: 1 } }],
    ['a list as id', { exchange: { id: [null] } }],
    ['no data', { exchange: null }],
  ])('delivers a photo swap with malformed data without an error: %s', async (_, content) => {
    expect(await reasonFor({ type: ExchangeContent.type, ...content }, ben.uid)).toBe(accepted);
  });

  test('rejects messages between two users if one of them blocks the other', async () => {
    server.backend.relations.blocks.add(ben.id, anna.id);
    expect(await reasonFor(hello, ben.uid, anna)).toBe(refusedByReceiver);
    expect(await reasonFor(hello, anna.uid, ben)).toBe(refusedByReceiver);
  });

  test('rejects messages from a user who is banned from chatting', async () => {
    server.backend.bans.set(anna.id, 'im', { reason: 'insults' });
    expect(await reasonFor(hello, ben.uid)).toBe(againstPolicy);
  });

  test('rejects messages from unverified users if the receiver wants that', async () => {
    const receiver = withPrivacy({ onlyAcceptVerifiedUserMsg: true });
    const verified = server.createUser({ faceStatus: FaceAuthStatus.FaceAuthStatus_Success });
    expect(await reasonFor(hello, receiver.uid, anna)).toBe(refusedByReceiver);
    expect(await reasonFor(hello, receiver.uid, verified)).toBe(accepted);
  });
});

describe('a user who accepts only one message from strangers', () => {
  let receiver: ReturnType<TestChats['createUser']>;
  beforeEach(async () => {
    receiver = withPrivacy({ onlyOneMsgFromStranger: true });
    expect(await reasonFor(hello, receiver.uid)).toBe(accepted);
    expect(await reasonFor(hello, receiver.uid)).toBe(strangerLimitReached);
  });

  test('gets more messages after following the sender', async () => {
    server.backend.relations.follows.add(receiver.id, anna.id);
    expect(await reasonFor(hello, receiver.uid)).toBe(accepted);
  });

  test('gets more messages after answering', async () => {
    expect(await reasonFor(hello, anna.uid, receiver)).toBe(accepted);
    expect(await reasonFor(hello, receiver.uid)).toBe(accepted);
  });
});

describe('a device', () => {
  test('is disconnected when the user logs in on another device of the same kind', async () => {
    const oldPhone = await server.join({ ...anna, deviceID: 'old', deviceFlag: PHONE });
    const computer = await server.join({ ...anna, deviceID: 'desk', deviceFlag: COMPUTER });
    await server.join({ ...anna, deviceID: 'new', deviceFlag: PHONE });
    expect((await oldPhone.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
    await oldPhone.closed();
    expect(await computer.settled()).toEqual([]);
  });

  test('is disconnected when the user opens the app in a second window', async () => {
    const login = { ...anna, deviceID: 'desk', deviceFlag: COMPUTER };
    const firstWindow = await server.join(login);
    await server.join(login);
    expect((await firstWindow.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
  });

  test('gets the messages that the user sends on other devices', async () => {
    const phone = await server.join(anna);
    const computer = await server.join({ ...anna, deviceID: 'desk', deviceFlag: COMPUTER });
    phone.send(ben.uid, textContent('from my phone'));
    await phone.next(PacketType.sendack);
    const copy = await computer.next(PacketType.recv);
    expect(copy).toMatchObject({ fromUID: anna.uid, channelId: ben.uid });
    expect(copy.flags & MessageFlag.unread).toBe(0);
    expect(textsOf(await phone.settled())).toEqual([]);
  });

  test('gets its unacknowledged messages again when it reconnects, before any newer ones', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    for (const word of ['one', 'two', 'three']) annasClient.send(ben.uid, textContent(word));
    bensClient.acknowledge(await bensClient.next(PacketType.recv));
    await bensClient.ping();
    bensClient.socket.destroy();
    annasClient.send(ben.uid, textContent('four'));
    await annasClient.ping();

    const reconnected = await server.join(ben);
    annasClient.send(ben.uid, textContent('five'));
    await annasClient.ping();
    expect(textsOf(await reconnected.settled())).toEqual(['two', 'three', 'four', 'five']);
  });

  test('gets new messages after a reconnect even if too many long messages were waiting', async () => {
    const annasClient = await server.join(anna);
    const bensClient = await server.join(ben);
    bensClient.socket.destroy();
    for (let n = 0; n < 130; n++) annasClient.send(ben.uid, textContent('你'.repeat(30_000)));
    await annasClient.ping();

    const reconnected = await server.join(ben);
    await reconnected.ping();
    annasClient.send(ben.uid, textContent('back?'));
    await annasClient.ping();
    expect(textsOf(await reconnected.settled()).at(-1)).toBe('back?');
  });
});

describe('a phone that was replaced by another one', () => {
  /** Opening the app starts a new session. */
  const openApp = (deviceID: string): Login => {
    server.clockOffset += SECOND;
    return { ...anna, deviceID, token: server.backend.messenger.tokens.start(anna.id) };
  };

  test('doesn’t disconnect the new phone when it reconnects automatically', async () => {
    const oldPhone = openApp('old');
    await server.join(oldPhone);
    const phoneInUse = await server.join(openApp('new'));
    const returned = await server.join(oldPhone);
    expect((await returned.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
    expect(await phoneInUse.settled()).toEqual([]);
  });

  test('is connected again when the user opens the app on it', async () => {
    const phoneInUse = await server.join(openApp('new'));
    await server.join(openApp('old'));
    expect((await phoneInUse.next(PacketType.disconnect)).reasonCode).toBe(LOGGED_IN_ELSEWHERE);
  });

  test('can reconnect once the session on the new phone has ended', async () => {
    const oldPhone = openApp('old');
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

  test('is fetched when a device that was offline reconnects', async () => {
    server.backend.messenger.command(anna.id, CmdType.SyncFollow, { imUid: ben.uid });
    await server.restart();
    const device = await server.join(anna);
    expect(commandsOf([await device.next(PacketType.recv)])).toEqual([{ cmd: 'SyncCmd', param: {} }]);
  });
});

describe('a demo user', () => {
  let mira: ReturnType<TestChats['createUser']>;
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    mira = server.createUser();
    server.backend.messenger.bots.isOn = true;
    server.backend.messenger.bots.add(mira.uid);
  });

  /** Demo users read a message first, and then type their answer. */
  async function waitForAnswer(): Promise<void> {
    await Promise.resolve();
    vi.advanceTimersByTime(0.7 * SECOND);
    vi.advanceTimersByTime(2.4 * SECOND);
  }

  /** Sends a message to Mira or her group, and returns the type of her answer, if any. */
  async function answerTypeFor(channelId: string, content: JsonObject): Promise<number | undefined> {
    server.backend.messenger.sendAs(anna.uid, channelId, content);
    await waitForAnswer();
    const latest = server.chatOf(anna.id, channelId).at(-1);
    return latest?.from === mira.uid ? latest.kind : undefined;
  }

  test('answers several messages once, in the language of the last one', async () => {
    const phone = await server.join(anna);
    const unreadable = { type: TextContent.type, text: { content: { toString: 1, valueOf: 1 } } };
    for (const content of [unreadable, textContent('hello'), textContent('周末有空吗？')])
      phone.send(mira.uid, content);
    await phone.ping();
    await waitForAnswer();
    const packets = await phone.settled();
    // This command is the receipt for the messages that she has read.
    expect(commandsOf(packets).map(({ cmd }) => cmd)).toEqual(['SyncMessageExtra']);
    expect(textsOf(packets)).toEqual([expect.stringMatching(/\p{Script=Han}/u)]);
  });

  test('unlocks her private album on request', async () => {
    server.backend.users.patchProfile(mira.id, { privateAlbum: ['seed/photos/dahlia.jpg'] });
    const request = { type: AlbumApplyContent.type, albumApply: { status: 0 } };
    expect(await answerTypeFor(mira.uid, request)).toBe(AlbumUnlockedContent.type);
    expect(server.backend.relations.albumGrants.has(mira.id, anna.id)).toBe(true);
  });

  test('answers an offer to swap photos', async () => {
    const id = server.backend.messenger.swaps.start(anna.uid, mira.uid);
    const offer = { type: ExchangeContent.type, exchange: { id, url: 'seed/photos/dahlia.jpg' } };
    expect(await answerTypeFor(mira.uid, offer)).toBe(ExchangeContent.type);
  });

  test('answers in groups', async () => {
    createGroup('group-1', [anna, mira]);
    expect(await answerTypeFor('group-1', textContent('hello'))).toBe(TextContent.type);
  });

  test('doesn’t answer while a real person is logged in to the account', async () => {
    await server.join(mira);
    expect(await answerTypeFor(mira.uid, textContent('hello'))).toBeUndefined();
  });

  test.each([systemAccounts.support, systemAccounts.admin])(
    'doesn’t answer notices from %s',
    async (sender) => {
      server.backend.messenger.sendSystemMessage(sender, mira.id, { zh: '欢迎', en: 'Welcome' });
      await waitForAnswer();
      expect(server.chatOf(mira.id, sender).map(({ from }) => from)).toEqual([sender]);
    },
  );
});
