import { connect } from 'node:net';
import type { JsonObject } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { encodeFrame } from '@/im/client/wire/codec';
import { MessageFlag, PacketType } from '@/im/client/wire/packets';
import { second } from '../clock';
import { SendReason } from './rules';
import { TestChats } from './testChats';
import { commandsOf, TestClient, text, textsOf } from './testClient';

let world: TestChats;
let anna: ReturnType<TestChats['person']>;
let ben: ReturnType<TestChats['person']>;

beforeEach(async () => {
  world = await TestChats.start();
  anna = world.person();
  ben = world.person();
});
afterEach(async () => {
  vi.useRealTimers();
  await world.end();
});

describe('connecting', () => {
  test('only the owner of a good token gets in; the others learn it from the CONNACK', async () => {
    const banned = world.person();
    world.backend.bans.set(banned.id, 'account', { reason: 'spam' });
    for (const login of [
      { ...anna, token: ben.token },
      { ...anna, token: '' },
      { uid: 'quon-999999', token: anna.token },
      { uid: anna.uid.replace('-', '-0'), token: anna.token },
      { uid: 'QUON_ADMIN', token: anna.token },
      banned,
    ]) {
      const client = await TestClient.open(world.address, login);
      expect((await client.next(PacketType.connack)).reasonCode).not.toBe(1);
      await client.closed();
    }
    await expect(world.join(anna)).resolves.toBeDefined();
  });

  test('a client of an older version is spoken to in that version', async () => {
    const old = await world.join({ ...anna, version: 2 });
    const other = await world.join(ben);
    other.send(anna.uid, text('plain old bytes'));
    old.send(ben.uid, text('and back'));
    expect((await old.next(PacketType.recv)).payload).toContain('plain old bytes');
    expect((await other.next(PacketType.recv)).payload).toContain('and back');
  });

  test.each([
    [
      'no CONNECT first',
      encodeFrame({ type: PacketType.recvack, flags: 0, messageId: '1', messageSeq: 1 }, 4),
    ],
    ['no packet at all', Uint8Array.of(0)],
    ['an endless CONNECT', Uint8Array.of(0x10, 0xff, 0xff, 0x7f, ...new Uint8Array(5000))],
  ])('a stranger with %s is dropped', async (_, bytes) => {
    const [host, port] = world.address.split(':');
    const socket = connect(Number(port), host);
    socket.on('error', () => {});
    socket.write(bytes);
    await new Promise((resolve) => socket.on('close', resolve));
  });

  test('after three silent minutes a connection is dropped; a ping keeps it', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const client = await world.join(anna);
    vi.advanceTimersByTime(170_000);
    await client.settled();
    vi.advanceTimersByTime(170_000);
    await client.settled();
    vi.advanceTimersByTime(181_000);
    await client.closed();
  });
});

describe('messages', () => {
  test('both people count the same numbers from 1, whoever writes, also after a restart', async () => {
    let [a, b] = [await world.join(anna), await world.join(ben)];
    const acks = [];
    for (const [writer, reader] of [
      [a, ben],
      [b, anna],
      [a, ben],
    ] as const) {
      writer.send(reader.uid, text('hello'));
      acks.push(await writer.next(PacketType.sendack));
    }
    await world.restart();
    [a, b] = [await world.join(anna), await world.join(ben)];
    b.send(anna.uid, text('still there?'));
    acks.push(await b.next(PacketType.sendack));
    const received = await a.next(PacketType.recv);

    expect(acks.map((ack) => ack.messageSeq)).toEqual([1, 2, 3, 4]);
    expect(new Set(acks.map((ack) => ack.messageId)).size).toBe(4);
    expect(received).toMatchObject({ messageId: acks[3]?.messageId, messageSeq: 4, fromUID: ben.uid });
  });

  test('sent again, a message gets the same answer and reaches nobody twice, also after a restart', async () => {
    let [a, b] = [await world.join(anna), await world.join(ben)];
    a.send(ben.uid, text('once'), 'number-1');
    a.send(ben.uid, text('once'), 'number-1');
    a.send(ben.uid, text('another'), 'number-2');
    const first = await a.next(PacketType.sendack);
    expect(await a.next(PacketType.sendack)).toEqual(first);
    expect((await a.next(PacketType.sendack)).messageSeq).toBe(2);
    expect(textsOf(await b.settled())).toEqual(['once', 'another']);

    await world.restart();
    [a, b] = [await world.join(anna), await world.join(ben)];
    a.send(ben.uid, text('once'), 'number-1');
    expect(await a.next(PacketType.sendack)).toEqual(first);
    // The number is the sender's own: from somebody else it is another message.
    b.send(anna.uid, text('mine'), 'number-1');
    expect((await b.next(PacketType.sendack)).messageSeq).toBe(3);
    expect(textsOf(await b.settled())).toEqual([]);
  });

  test('a message signed with another key ends the connection unheard', async () => {
    const [a, b] = [await world.join(anna), await world.join(ben)];
    a.send(ben.uid, text('good'));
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

  test('"visibles" keeps a message from the others of a group', async () => {
    const carl = world.person();
    const members = [anna.uid, ben.uid, carl.uid];
    world.backend.messenger.chats.groups.put({ id: 'group-1', name: 'Hikers', logo: '', members });
    const [a, b, c] = [await world.join(anna), await world.join(ben), await world.join(carl)];
    a.send('group-1', { ...text('for Carl'), visibles: [carl.uid] });
    a.send('group-1', text('for all'));
    await a.next(PacketType.sendack);
    await a.next(PacketType.sendack);
    expect(textsOf(await b.settled())).toEqual(['for all']);
    expect(textsOf(await c.settled())).toEqual(['for Carl', 'for all']);
  });

  test('what a person writes is kept, whatever his client says', async () => {
    const [a, b] = [await world.join(anna), await world.join(ben)];
    a.send(ben.uid, text('gone in a moment'), 'fleeting', MessageFlag.noPersist);
    expect(await a.next(PacketType.sendack)).toMatchObject({ messageSeq: 1 });
    expect(textsOf([await b.next(PacketType.recv)])).toEqual(['gone in a moment']);
  });

  test('a receiver that reads nothing is cut off in time and holds up nobody', async () => {
    const sleeper = world.person();
    const [a, b, slow] = [await world.join(anna), await world.join(ben), await world.join(sleeper)];
    slow.socket.pause();
    for (let i = 0; i < 160; i++) a.send(sleeper.uid, text('x'.repeat(30_000)));
    a.send(ben.uid, text('quick'));
    expect(textsOf([await b.next(PacketType.recv)])).toEqual(['quick']);
    expect(world.backend.messenger.chats.devices.of(sleeper.uid)).toEqual([]);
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
    const client = await world.join(from);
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

  test('nobody speaks for the system, or to it', async () => {
    const { againstPolicy, accepted, refusedByReceiver } = SendReason;
    const inTwoLanguages = { ...text('hi'), english: text('bye') };
    const system = [
      { type: 21 },
      { type: 28 },
      { type: 99, cmd: 'Block' },
      inTwoLanguages,
      { text: 'no type' },
      [],
    ];
    expect(await reasonsFor(system, ben.uid)).toEqual(system.map(() => againstPolicy));
    expect(await reasonsFor([text('hi')], 'QUON_ADMIN')).toEqual([refusedByReceiver]);
    expect(await reasonsFor([text('hi')], 'quon-30')).toEqual([accepted]);
  });

  test('a message that names its swap in a way no phone does changes nothing', async () => {
    const strange = [{ id: { toString: 1 } }, { exchange: { id: [null] } }, { exchange: null }];
    const swaps = strange.map((content) => ({ type: 26, ...content }));
    expect(await reasonsFor([...swaps, text('hi')], ben.uid)).toEqual(Array(4).fill(SendReason.accepted));
  });

  test('nobody writes more than phones let him: it would lock others out of their chats', async () => {
    const b = await world.join(ben);
    const reasons = await reasonsFor([text('a'.repeat(40_000)), text('字'.repeat(1000))], ben.uid);
    expect(reasons).toEqual([SendReason.againstPolicy, SendReason.accepted]);
    const a = await world.join(anna);
    a.send(ben.uid, text('hi'), '1'.repeat(60_000));
    expect(await a.next(PacketType.sendack)).toMatchObject({ reasonCode: SendReason.againstPolicy });
    expect(textsOf(await b.settled())).toEqual(['字'.repeat(1000)]);
  });

  test('whoever is blocked, unverified or silenced is told so', async () => {
    world.backend.relations.blocks.add(ben.id, anna.id);
    expect(await reasonsFor([text('hi')], ben.uid)).toEqual([SendReason.refusedByReceiver]);
    expect(await reasonsFor([text('hi')], anna.uid, ben)).toEqual([SendReason.refusedByReceiver]);

    const careful = world.person(onlyVerified);
    expect(await reasonsFor([text('hi')], careful.uid)).toEqual([SendReason.refusedByReceiver]);
    expect(await reasonsFor([text('hi')], careful.uid, world.person(verified))).toEqual([
      SendReason.accepted,
    ]);

    world.backend.bans.set(anna.id, 'im', { reason: 'insults' });
    expect(await reasonsFor([text('hi')], careful.uid)).toEqual([SendReason.againstPolicy]);
  });

  test('a stranger has one message until he is followed or answered', async () => {
    const { accepted, oneUntilFollowed } = SendReason;
    const two = [text('hi'), text('hello?')];
    const [carl, dora] = [world.person(oneMessage), world.person(oneMessage)];
    expect(await reasonsFor(two, carl.uid)).toEqual([accepted, oneUntilFollowed]);
    world.backend.relations.follows.add(carl.id, anna.id);
    expect(await reasonsFor(two, carl.uid)).toEqual([accepted, accepted]);

    expect(await reasonsFor(two, dora.uid)).toEqual([accepted, oneUntilFollowed]);
    expect(await reasonsFor([text('yes?')], anna.uid, dora)).toEqual([accepted]);
    expect(await reasonsFor(two, dora.uid)).toEqual([accepted, accepted]);
  });
});

describe('devices', () => {
  test('a newer phone sends the old one off; another kind of device stays and sees what I write', async () => {
    const oldPhone = await world.join({ ...anna, deviceID: 'old' });
    const computer = await world.join({ ...anna, deviceID: 'desk', deviceFlag: 1 });
    const newPhone = await world.join({ ...anna, deviceID: 'new' });
    await oldPhone.next(PacketType.disconnect);
    await oldPhone.closed();
    const secondWindow = await world.join({ ...anna, deviceID: 'desk', deviceFlag: 1 });
    await computer.next(PacketType.disconnect);

    newPhone.send(ben.uid, text('from my phone'));
    await newPhone.next(PacketType.sendack);
    const echo = await secondWindow.next(PacketType.recv);
    // Filed under Ben, and nothing that I would have to read.
    expect(echo).toMatchObject({ fromUID: anna.uid, channelId: ben.uid, flags: 0 });
    expect(textsOf(await newPhone.settled())).toEqual([]);
  });

  test('a forgotten phone that finds the network again leaves the account where its user is', async () => {
    const { messenger } = world.backend;
    const forgotten = { ...anna, deviceID: 'old' };
    await (await world.join(forgotten)).settled();
    const later = () => {
      world.ahead += second;
      return messenger.tokens.start(anna.id);
    };
    const token = later();
    const inUse = await world.join({ ...anna, token, deviceID: 'new' });
    const returned = await world.join(forgotten);
    expect((await returned.next(PacketType.disconnect)).reasonCode).toBe(3);
    await inUse.settled();
    // Its user starts the app, or asks for the account.
    await world.join({ ...forgotten, token: later() });
    await inUse.next(PacketType.disconnect);
    // Nobody is in the way of whoever is left.
    const last = later();
    await world.join({ ...anna, token: last, deviceID: 'new' });
    messenger.tokens.end(last);
    await (await world.join(forgotten)).settled();
  });

  test('what a device has not acknowledged comes again when it returns, before anything newer', async () => {
    const [a, b] = [await world.join(anna), await world.join(ben)];
    for (const word of ['one', 'two', 'three']) a.send(ben.uid, text(word));
    b.acknowledge(await b.next(PacketType.recv));
    await b.settled();
    b.socket.destroy();
    a.send(ben.uid, text('four'));
    await a.settled();

    const again = await world.join(ben);
    a.send(ben.uid, text('five'));
    await a.settled();
    expect(textsOf(await again.settled())).toEqual(['two', 'three', 'four', 'five']);
  });

  test('long messages that piled up meanwhile do not keep a device from returning', async () => {
    const [a, b] = [await world.join(anna), await world.join(ben)];
    b.socket.destroy();
    for (let n = 0; n < 130; n++) a.send(ben.uid, text('你'.repeat(30_000)));
    await a.settled();
    const again = await world.join(ben);
    await again.settled();
    a.send(ben.uid, text('back?'));
    await a.settled();
    expect(textsOf(await again.settled()).at(-1)).toBe('back?');
  });
});

describe('commands', () => {
  test('reach every device at once and wait for those that are away', async () => {
    const phone = await world.join(anna);
    const computer = await world.join({ ...anna, deviceID: 'desk', deviceFlag: 1 });
    world.backend.messenger.command(anna.id, CmdType.SyncFollow, { imUid: ben.uid });
    for (const device of [phone, computer]) {
      const packet = await device.next(PacketType.recv);
      expect(packet).toMatchObject({ messageSeq: 0, flags: 1, fromUID: 'QUON_ADMIN' });
      expect(commandsOf([packet])).toEqual([{ cmd: 'SyncFollow', param: { imUid: ben.uid } }]);
    }
    await world.restart();
    const back = await world.join(anna);
    expect(commandsOf([await back.next(PacketType.recv)])).toEqual([{ cmd: 'SyncCmd', param: {} }]);
  });
});

test('a bot reads and answers once, in the language of the last message', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { messenger } = world.backend;
  const mira = world.person();
  const phone = await world.join(anna);
  messenger.bots.isOn = true;
  messenger.bots.add(mira.uid);
  const unreadable = text({ toString: 1, valueOf: 1 } as never);
  phone.send(mira.uid, unreadable);
  phone.send(mira.uid, text('hello'));
  phone.send(mira.uid, text('周末有空吗？'));
  await phone.settled();
  vi.advanceTimersByTime(700);
  vi.advanceTimersByTime(2400);
  const packets = (await phone.settled()).filter((packet) => packet.type === PacketType.recv);
  expect(commandsOf(packets).map(({ cmd }) => cmd)).toEqual(['SyncMessageExtra']);
  expect(textsOf(packets)).toEqual([expect.stringMatching(/\p{Script=Han}/u)]);
});

test('a bot opens the album when asked, swaps photos, talks in groups, and is silent while somebody uses the account', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { messenger, relations } = world.backend;
  const [mira, olaf] = [world.person(), world.person()];
  const members = [olaf.uid, mira.uid];
  messenger.chats.groups.put({ id: 'group-2', name: 'Talkers', logo: '', members });
  messenger.bots.isOn = true;
  messenger.bots.add(mira.uid);
  world.backend.users.patchProfile(mira.id, { privateAlbum: ['seed/photos/dahlia.jpg'] });
  /** What she does after something was written to her or her group. */
  const answerTo = async (channel: string, content: JsonObject) => {
    messenger.sendAs(olaf.uid, channel, content);
    await Promise.resolve();
    vi.advanceTimersByTime(700);
    vi.advanceTimersByTime(2400);
    const room = messenger.chats.log.in(messenger.chats.roomOf(olaf.uid, channel));
    return room.at(-1)!.from === mira.uid ? room.at(-1)!.kind : undefined;
  };
  expect(await answerTo(mira.uid, { type: 18, albumApply: { status: 0 } })).toBe(19);
  expect(relations.albumGrants.has(mira.id, olaf.id)).toBe(true);
  const id = messenger.swaps.start(olaf.uid, mira.uid);
  expect(await answerTo(mira.uid, { type: 26, exchange: { id, url: 'seed/photos/dahlia.jpg' } })).toBe(26);
  expect(await answerTo('group-2', { type: 11, text: { content: 'hello' } })).toBe(11);
  await world.join(mira);
  expect(await answerTo(mira.uid, { type: 11, text: { content: 'hello' } })).toBeUndefined();
});
