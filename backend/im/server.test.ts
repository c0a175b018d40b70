import { connect } from 'node:net';
import type { JsonObject } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { encodeFrame } from '@/im/client/wire/codec';
import { MessageFlag, PacketType } from '@/im/client/wire/packets';
import { second } from '../clock';
import { SendReason } from './rules';
import { TestChats } from './testChats';
import { commandsOf, TestClient, textContent, textsOf } from './testClient';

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

describe('connecting', () => {
  test('the server rejects banned users and invalid tokens in its CONNACK', async () => {
    const banned = server.createUser();
    server.backend.bans.set(banned.id, 'account', { reason: 'spam' });
    for (const login of [
      { ...anna, token: ben.token },
      { ...anna, token: '' },
      { uid: 'quon-999999', token: anna.token },
      { uid: anna.uid.replace('-', '-0'), token: anna.token },
      { uid: 'QUON_ADMIN', token: anna.token },
      banned,
    ]) {
      const client = await TestClient.open(server.address, login);
      expect((await client.next(PacketType.connack)).reasonCode).not.toBe(1);
      await client.closed();
    }
    await expect(server.join(anna)).resolves.toBeDefined();
  });

  test('a client with an older protocol version gets its packets in that version', async () => {
    const old = await server.join({ ...anna, version: 2 });
    const other = await server.join(ben);
    other.send(anna.uid, textContent('plain old bytes'));
    old.send(ben.uid, textContent('and back'));
    expect((await old.next(PacketType.recv)).payload).toContain('plain old bytes');
    expect((await other.next(PacketType.recv)).payload).toContain('and back');
  });

  test.each([
    [
      'another packet than CONNECT',
      encodeFrame({ type: PacketType.recvack, flags: 0, messageId: '1', messageSeq: 1 }, 4),
    ],
    ['an invalid packet', Uint8Array.of(0)],
    ['an oversized CONNECT', Uint8Array.of(0x10, 0xff, 0xff, 0x7f, ...new Uint8Array(5000))],
  ])('a connection that starts with %s is closed', async (_, bytes) => {
    const [host, port] = server.address.split(':');
    const socket = connect(Number(port), host);
    socket.on('error', () => {});
    socket.write(bytes);
    await new Promise((resolve) => socket.on('close', resolve));
  });

  test('a connection is closed after three minutes of silence, and pings keep it open', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const client = await server.join(anna);
    vi.advanceTimersByTime(170_000);
    await client.settled();
    vi.advanceTimersByTime(170_000);
    await client.settled();
    vi.advanceTimersByTime(181_000);
    await client.closed();
  });
});

describe('messages', () => {
  test('both users of a chat see the same message numbers, from 1 without gaps, even after a restart', async () => {
    let [a, b] = [await server.join(anna), await server.join(ben)];
    const acks = [];
    for (const [writer, reader] of [
      [a, ben],
      [b, anna],
      [a, ben],
    ] as const) {
      writer.send(reader.uid, textContent('hello'));
      acks.push(await writer.next(PacketType.sendack));
    }
    await server.restart();
    [a, b] = [await server.join(anna), await server.join(ben)];
    b.send(anna.uid, textContent('still there?'));
    acks.push(await b.next(PacketType.sendack));
    const received = await a.next(PacketType.recv);

    expect(acks.map((ack) => ack.messageSeq)).toEqual([1, 2, 3, 4]);
    expect(new Set(acks.map((ack) => ack.messageId)).size).toBe(4);
    expect(received).toMatchObject({ messageId: acks[3]?.messageId, messageSeq: 4, fromUID: ben.uid });
  });

  test('a message that is sent again gets the same acknowledgement and is delivered only once', async () => {
    let [a, b] = [await server.join(anna), await server.join(ben)];
    a.send(ben.uid, textContent('once'), 'number-1');
    a.send(ben.uid, textContent('once'), 'number-1');
    a.send(ben.uid, textContent('another'), 'number-2');
    const first = await a.next(PacketType.sendack);
    expect(await a.next(PacketType.sendack)).toEqual(first);
    expect((await a.next(PacketType.sendack)).messageSeq).toBe(2);
    expect(textsOf(await b.settled())).toEqual(['once', 'another']);

    await server.restart();
    [a, b] = [await server.join(anna), await server.join(ben)];
    a.send(ben.uid, textContent('once'), 'number-1');
    expect(await a.next(PacketType.sendack)).toEqual(first);
    // `clientMsgNo` is unique for each sender only, so this is a new message.
    b.send(anna.uid, textContent('mine'), 'number-1');
    expect((await b.next(PacketType.sendack)).messageSeq).toBe(3);
    expect(textsOf(await b.settled())).toEqual([]);
  });

  test('a message that is signed with another key is dropped and closes the connection', async () => {
    const [a, b] = [await server.join(anna), await server.join(ben)];
    a.send(ben.uid, textContent('good'));
    a.socket.write(
      encodeFrame(
        {
          type: PacketType.send,
          flags: 2,
          setting: 0,
          clientSeq: 2,
          clientMsgNo: 'forged',
          channelId: ben.uid,
          channelType: 1,
          expire: 0,
          msgKey: '0'.repeat(32),
          topic: '',
          payload: 'AAAAAAAAAAAAAAAAAAAAAA==',
        },
        4,
      ),
    );
    await a.closed();
    expect(textsOf(await b.settled())).toEqual(['good']);
  });

  test('a group message with "visibles" reaches only these members', async () => {
    const carl = server.createUser();
    const members = [anna.uid, ben.uid, carl.uid];
    server.backend.messenger.chats.groups.put({ id: 'group-1', name: 'Hikers', logo: '', members });
    const [a, b, c] = [await server.join(anna), await server.join(ben), await server.join(carl)];
    a.send('group-1', { ...textContent('for Carl'), visibles: [carl.uid] });
    a.send('group-1', textContent('for all'));
    await a.next(PacketType.sendack);
    await a.next(PacketType.sendack);
    expect(textsOf(await b.settled())).toEqual(['for all']);
    expect(textsOf(await c.settled())).toEqual(['for Carl', 'for all']);
  });

  test('a message is stored even if its sender’s client asks not to store it', async () => {
    const [a, b] = [await server.join(anna), await server.join(ben)];
    a.send(ben.uid, textContent('gone in a moment'), 'fleeting', MessageFlag.noPersist);
    expect(await a.next(PacketType.sendack)).toMatchObject({ messageSeq: 1 });
    expect(textsOf([await b.next(PacketType.recv)])).toEqual(['gone in a moment']);
  });

  test('a client that reads nothing is disconnected and doesn’t delay the messages of others', async () => {
    const slowReader = server.createUser();
    const [a, b, slow] = [await server.join(anna), await server.join(ben), await server.join(slowReader)];
    slow.socket.pause();
    for (let i = 0; i < 160; i++) a.send(slowReader.uid, textContent('x'.repeat(30_000)));
    a.send(ben.uid, textContent('quick'));
    expect(textsOf([await b.next(PacketType.recv)])).toEqual(['quick']);
    expect(server.backend.messenger.chats.devices.of(slowReader.uid)).toEqual([]);
    slow.socket.resume();
    await slow.closed();
  });
});

describe('refusals', () => {
  const verified = { faceStatus: FaceAuthStatus.FaceAuthStatus_Success };
  const privacy = { disableReadReceiptForStranger: false, StealthMode: false };
  const onlyVerified = {
    privacy: { ...privacy, onlyAcceptVerifiedUserMsg: true, onlyOneMsgFromStranger: false },
  };
  const oneMessage = {
    privacy: { ...privacy, onlyAcceptVerifiedUserMsg: false, onlyOneMsgFromStranger: true },
  };

  async function reasonsFor(contents: object[], to: string, from = anna): Promise<number[]> {
    const client = await server.join(from);
    const reasons = [];
    for (const content of contents) {
      client.send(to, content as never);
      const ack = await client.next(PacketType.sendack);
      if (ack.reasonCode !== 1) expect(ack).toMatchObject({ messageId: '0', messageSeq: 0 });
      reasons.push(ack.reasonCode);
    }
    client.socket.destroy();
    return reasons;
  }

  test('users can’t send system messages, and can write to no system account but support', async () => {
    const { againstPolicy, accepted, refusedByReceiver } = SendReason;
    const inTwoLanguages = { ...textContent('hi'), english: textContent('bye') };
    const system = [
      { type: 21 },
      { type: 28 },
      { type: 99, cmd: 'Block' },
      inTwoLanguages,
      { text: 'no type' },
      [],
    ];
    expect(await reasonsFor(system, ben.uid)).toEqual(system.map(() => againstPolicy));
    expect(await reasonsFor([textContent('hi')], 'QUON_ADMIN')).toEqual([refusedByReceiver]);
    expect(await reasonsFor([textContent('hi')], 'quon-30')).toEqual([accepted]);
  });

  test('a malformed photo swap is delivered like any other message', async () => {
    const strange = [{ id: { toString: 1 } }, { exchange: { id: [null] } }, { exchange: null }];
    const swaps = strange.map((content) => ({ type: 26, ...content }));
    expect(await reasonsFor([...swaps, textContent('hi')], ben.uid)).toEqual(
      Array(4).fill(SendReason.accepted),
    );
  });

  test('a message is rejected if it is longer than the app allows', async () => {
    const b = await server.join(ben);
    const reasons = await reasonsFor(
      [textContent('a'.repeat(40_000)), textContent('字'.repeat(1000))],
      ben.uid,
    );
    expect(reasons).toEqual([SendReason.againstPolicy, SendReason.accepted]);
    const a = await server.join(anna);
    a.send(ben.uid, textContent('hi'), '1'.repeat(60_000));
    expect(await a.next(PacketType.sendack)).toMatchObject({ reasonCode: SendReason.againstPolicy });
    expect(textsOf(await b.settled())).toEqual(['字'.repeat(1000)]);
  });

  test('a blocked, unverified or banned sender gets the matching reason code', async () => {
    server.backend.relations.blocks.add(ben.id, anna.id);
    expect(await reasonsFor([textContent('hi')], ben.uid)).toEqual([SendReason.refusedByReceiver]);
    expect(await reasonsFor([textContent('hi')], anna.uid, ben)).toEqual([SendReason.refusedByReceiver]);

    const strictUser = server.createUser(onlyVerified);
    expect(await reasonsFor([textContent('hi')], strictUser.uid)).toEqual([SendReason.refusedByReceiver]);
    expect(await reasonsFor([textContent('hi')], strictUser.uid, server.createUser(verified))).toEqual([
      SendReason.accepted,
    ]);

    server.backend.bans.set(anna.id, 'im', { reason: 'insults' });
    expect(await reasonsFor([textContent('hi')], strictUser.uid)).toEqual([SendReason.againstPolicy]);
  });

  test('a stranger can send one message until the receiver follows or answers them', async () => {
    const { accepted, strangerLimitReached } = SendReason;
    const two = [textContent('hi'), textContent('hello?')];
    const [carl, dora] = [server.createUser(oneMessage), server.createUser(oneMessage)];
    expect(await reasonsFor(two, carl.uid)).toEqual([accepted, strangerLimitReached]);
    server.backend.relations.follows.add(carl.id, anna.id);
    expect(await reasonsFor(two, carl.uid)).toEqual([accepted, accepted]);

    expect(await reasonsFor(two, dora.uid)).toEqual([accepted, strangerLimitReached]);
    expect(await reasonsFor([textContent('yes?')], anna.uid, dora)).toEqual([accepted]);
    expect(await reasonsFor(two, dora.uid)).toEqual([accepted, accepted]);
  });
});

describe('devices', () => {
  test('a new phone disconnects the old one, but not a computer, which also receives the user’s own messages', async () => {
    const oldPhone = await server.join({ ...anna, deviceID: 'old' });
    const computer = await server.join({ ...anna, deviceID: 'desk', deviceFlag: 1 });
    const newPhone = await server.join({ ...anna, deviceID: 'new' });
    await oldPhone.next(PacketType.disconnect);
    await oldPhone.closed();
    const secondWindow = await server.join({ ...anna, deviceID: 'desk', deviceFlag: 1 });
    await computer.next(PacketType.disconnect);

    newPhone.send(ben.uid, textContent('from my phone'));
    await newPhone.next(PacketType.sendack);
    const echo = await secondWindow.next(PacketType.recv);
    // The message belongs to the chat with Ben, and isn't unread.
    expect(echo).toMatchObject({ fromUID: anna.uid, channelId: ben.uid, flags: 0 });
    expect(textsOf(await newPhone.settled())).toEqual([]);
  });

  test('an old phone that reconnects by itself doesn’t disconnect the phone in use', async () => {
    const { messenger } = server.backend;
    const forgotten = { ...anna, deviceID: 'old' };
    await (await server.join(forgotten)).settled();
    const later = () => {
      server.clockOffset += second;
      return messenger.tokens.start(anna.id);
    };
    const token = later();
    const inUse = await server.join({ ...anna, token, deviceID: 'new' });
    const returned = await server.join(forgotten);
    expect((await returned.next(PacketType.disconnect)).reasonCode).toBe(3);
    await inUse.settled();
    // The user opens the app on the old phone, which starts a new session.
    await server.join({ ...forgotten, token: later() });
    await inUse.next(PacketType.disconnect);
    // Once the latest session has ended, the old phone may reconnect.
    const last = later();
    await server.join({ ...anna, token: last, deviceID: 'new' });
    messenger.tokens.end(last);
    await (await server.join(forgotten)).settled();
  });

  test('a device that reconnects gets its unacknowledged messages again, before any newer ones', async () => {
    const [a, b] = [await server.join(anna), await server.join(ben)];
    for (const word of ['one', 'two', 'three']) a.send(ben.uid, textContent(word));
    b.acknowledge(await b.next(PacketType.recv));
    await b.settled();
    b.socket.destroy();
    a.send(ben.uid, textContent('four'));
    await a.settled();

    const again = await server.join(ben);
    a.send(ben.uid, textContent('five'));
    await a.settled();
    expect(textsOf(await again.settled())).toEqual(['two', 'three', 'four', 'five']);
  });

  test('a device can reconnect after too many long messages have waited for it', async () => {
    const [a, b] = [await server.join(anna), await server.join(ben)];
    b.socket.destroy();
    for (let n = 0; n < 130; n++) a.send(ben.uid, textContent('你'.repeat(30_000)));
    await a.settled();
    const again = await server.join(ben);
    await again.settled();
    a.send(ben.uid, textContent('back?'));
    await a.settled();
    expect(textsOf(await again.settled()).at(-1)).toBe('back?');
  });
});

describe('commands', () => {
  test('reach connected devices immediately, and offline devices when they reconnect', async () => {
    const phone = await server.join(anna);
    const computer = await server.join({ ...anna, deviceID: 'desk', deviceFlag: 1 });
    server.backend.messenger.command(anna.id, CmdType.SyncFollow, { imUid: ben.uid });
    for (const device of [phone, computer]) {
      const packet = await device.next(PacketType.recv);
      expect(packet).toMatchObject({ messageSeq: 0, flags: 1, fromUID: 'QUON_ADMIN' });
      expect(commandsOf([packet])).toEqual([{ cmd: 'SyncFollow', param: { imUid: ben.uid } }]);
    }
    await server.restart();
    const back = await server.join(anna);
    expect(commandsOf([await back.next(PacketType.recv)])).toEqual([{ cmd: 'SyncCmd', param: {} }]);
  });
});

test('a demo user answers several messages once, in the language of the last one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { messenger } = server.backend;
  const mira = server.createUser();
  const phone = await server.join(anna);
  messenger.bots.isOn = true;
  messenger.bots.add(mira.uid);
  const unreadable = textContent({ toString: 1, valueOf: 1 } as never);
  phone.send(mira.uid, unreadable);
  phone.send(mira.uid, textContent('hello'));
  phone.send(mira.uid, textContent('周末有空吗？'));
  await phone.settled();
  vi.advanceTimersByTime(700);
  vi.advanceTimersByTime(2400);
  const packets = (await phone.settled()).filter((packet) => packet.type === PacketType.recv);
  expect(commandsOf(packets).map(({ cmd }) => cmd)).toEqual(['SyncMessageExtra']);
  expect(textsOf(packets)).toEqual([expect.stringMatching(/\p{Script=Han}/u)]);
});

test('a demo user unlocks the album, swaps photos and answers in groups, but not while the account is in use', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { messenger, relations } = server.backend;
  const [mira, olaf] = [server.createUser(), server.createUser()];
  const members = [olaf.uid, mira.uid];
  messenger.chats.groups.put({ id: 'group-2', name: 'Talkers', logo: '', members });
  messenger.bots.isOn = true;
  messenger.bots.add(mira.uid);
  server.backend.users.patchProfile(mira.id, { privateAlbum: ['seed/photos/dahlia.jpg'] });
  /** Writes to Mira or her group, and returns the type of her answer, if any. */
  const answerTo = async (channel: string, content: JsonObject) => {
    messenger.sendAs(olaf.uid, channel, content);
    await Promise.resolve();
    vi.advanceTimersByTime(700);
    vi.advanceTimersByTime(2400);
    const room = messenger.chats.log.messagesIn(messenger.chats.roomOf(olaf.uid, channel));
    return room.at(-1)!.from === mira.uid ? room.at(-1)!.kind : undefined;
  };
  expect(await answerTo(mira.uid, { type: 18, albumApply: { status: 0 } })).toBe(19);
  expect(relations.albumGrants.has(mira.id, olaf.id)).toBe(true);
  const id = messenger.swaps.start(olaf.uid, mira.uid);
  expect(await answerTo(mira.uid, { type: 26, exchange: { id, url: 'seed/photos/dahlia.jpg' } })).toBe(26);
  expect(await answerTo('group-2', { type: 11, text: { content: 'hello' } })).toBe(11);
  await server.join(mira);
  expect(await answerTo(mira.uid, { type: 11, text: { content: 'hello' } })).toBeUndefined();
});

test.each([systemAccounts.support, systemAccounts.admin])(
  'a demo user doesn’t answer notices from %s',
  async (sender) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const { messenger } = server.backend;
    const mira = server.createUser();
    messenger.bots.isOn = true;
    messenger.bots.add(mira.uid);
    messenger.sendSystemMessage(sender, mira.id, { zh: '欢迎', en: 'Welcome' });
    await Promise.resolve();
    vi.advanceTimersByTime(700);
    vi.advanceTimersByTime(2400);
    const { log } = messenger.chats;
    expect(log.messagesIn(messenger.chats.roomOf(mira.uid, sender)).map(({ from }) => from)).toEqual([
      sender,
    ]);
  },
);
