import type { JsonObject } from '@bufbuild/protobuf';
import type { Client } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Channel, CmdType, Conversation, Message, PullMode, User } from '@/api/schema/gen/im/v1/im_pb';
import { MessageFlag, PacketType } from '@/im/client/wire/packets';
import { minute } from '../clock';
import { SendReason } from './rules';
import { TestChats } from './testChats';
import { commandsOf, type Login, type TestClient, textContent, textsOf } from './testClient';

/** A user with a connected phone, and clients for the gateway's services. */
interface TestUser extends Login {
  id: number;
  phone: TestClient;
  message: Client<typeof Message>;
  conversation: Client<typeof Conversation>;
  channel: Client<typeof Channel>;
  user: Client<typeof User>;
}

let server: TestChats;
let anna: TestUser;
let ben: TestUser;

beforeEach(async () => {
  server = await TestChats.start();
  anna = await createUser();
  ben = await createUser();
});
afterEach(() => server.end());

async function createUser(): Promise<TestUser> {
  const person = server.createUser();
  return {
    ...person,
    phone: await server.join(person),
    message: server.client(Message, person.session),
    conversation: server.client(Conversation, person.session),
    channel: server.client(Channel, person.session),
    user: server.client(User, person.session),
  };
}

/** Sends texts or other contents, and returns the ids of the messages. */
async function write(from: TestUser, to: TestUser, ...contents: (string | JsonObject)[]): Promise<string[]> {
  const ids = [];
  for (const content of contents) {
    from.phone.send(to.uid, typeof content === 'string' ? textContent(content) : content);
    ids.push((await from.phone.next(PacketType.sendack)).messageId);
  }
  return ids;
}

const commandsAt = async (person: TestUser) => commandsOf((await person.phone.settled()).splice(0));

async function historyOf(reader: TestUser, partner: TestUser, range = {}): Promise<number[]> {
  const { messages } = await reader.channel.syncMsg({ channelId: partner.uid, limit: 20, ...range });
  return messages.map((message) => Number(message.messageSeq));
}

const span = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i);

describe('history', () => {
  const { PullModeDown: down, PullModeUp: up } = PullMode;

  test('a page begins at its start, excludes its end, and contains up to 20 messages, oldest first', async () => {
    await write(anna, ben, ...span(1, 50).map(String));
    for (const [pullMode, start, end, expected] of [
      [down, 0, 0, span(31, 50)],
      [down, -1, 0, span(31, 50)],
      [down, 30, 0, span(11, 30)],
      [down, 30, 25, span(26, 30)],
      [down, 5, 0, span(1, 5)],
      [down, 99, 45, span(46, 50)],
      [up, 10, 0, span(10, 29)],
      [up, 10, 15, span(10, 14)],
      [up, 45, 0, span(45, 50)],
      [up, 51, 0, []],
    ] as const) {
      const range = { pullMode, startMessageSeq: BigInt(start), endMessageSeq: BigInt(end) };
      expect(await historyOf(ben, anna, range), `${pullMode} ${start} ${end}`).toEqual(expected);
    }
  });

  test('clearing a chat or deleting a message affects only this user, and the other messages keep their numbers', async () => {
    const [, , third] = await write(anna, ben, 'one', 'two', 'three', 'four');
    await ben.message.offset({ channelId: anna.uid, messageSeq: 2n });
    await ben.message.delete({ channelId: anna.uid, messageIds: [third!] });

    const { messages } = await ben.channel.syncMsg({ channelId: anna.uid, limit: 20 });
    expect(
      messages.map(({ messageSeq, isDeleted, payloadJson }) => [messageSeq, isDeleted, payloadJson]),
    ).toEqual([
      [3n, true, '{"type":11}'],
      [4n, false, JSON.stringify(textContent('four'))],
    ]);
    expect(await historyOf(anna, ben)).toEqual([1, 2, 3, 4]);
  });

  test('a user outside a conversation can’t read, recall or mark its messages', async () => {
    const [id] = await write(anna, ben, 'private');
    const eve = await createUser();
    for (const channelId of [anna.uid, ben.uid]) {
      await expect(eve.message.revoke({ channelId, messageId: id! })).rejects.toThrow();
      await expect(eve.message.read({ channelId, messageId: id! })).rejects.toThrow();
      expect(await historyOf(eve, { ...anna, uid: channelId })).toEqual([]);
    }

    const { messenger } = server.backend;
    messenger.chats.groups.put({ id: 'group-1', name: 'Hikers', logo: '', members: [anna.uid, ben.uid] });
    messenger.sendAs(anna.uid, 'group-1', textContent('members only'));
    expect(await historyOf(ben, { ...anna, uid: 'group-1' })).toEqual([1]);
    expect(await historyOf(eve, { ...anna, uid: 'group-1' })).toEqual([]);
  });
});

describe('conversations', () => {
  const listOf = async (person: TestUser, lastMsgSeqs = '') => {
    const { list } = await person.conversation.sync({
      lastMsgSeqs,
      msgCount: 200,
      onlyUnread: lastMsgSeqs !== '',
    });
    return list.map(({ channelId, unread, lastMsgSeq, messages }) => ({
      channelId,
      unread,
      lastMsgSeq,
      messages: messages.map((message) => Number(message.messageSeq)),
    }));
  };

  test('a device gets only messages that are newer than its latest one, with the number of unread messages', async () => {
    await write(anna, ben, 'one', 'two', 'three');
    await write(ben, anna, 'four');
    const channelId = anna.uid;
    const common = { channelId, unread: 3, lastMsgSeq: 4 };
    expect(await listOf(ben)).toEqual([{ ...common, messages: [1, 2, 3, 4] }]);
    expect(await listOf(ben, `${anna.uid}:1:2`)).toEqual([{ ...common, messages: [3, 4] }]);

    await ben.conversation.clearUnread({ channelId });
    expect(await commandsAt(ben)).toContainEqual({
      cmd: 'UnreadClear',
      param: { channel_id: channelId, channel_type: 1 },
    });
    expect(await listOf(ben, `${anna.uid}:1:4`)).toEqual([{ ...common, unread: 0, messages: [] }]);
  });

  test('group messages from a blocked user don’t count as unread', async () => {
    const { relations, messenger } = server.backend;
    const carl = await createUser();
    const members = [anna.uid, ben.uid, carl.uid];
    messenger.chats.groups.put({ id: 'group-1', name: 'Hikers', logo: '', members });
    relations.blocks.add(ben.id, anna.id);
    messenger.sendAs(anna.uid, 'group-1', textContent('hello'));
    const flagsAt = async ({ phone }: TestUser) =>
      (await phone.next(PacketType.recv)).flags & MessageFlag.unread;
    expect([await flagsAt(ben), await flagsAt(carl)]).toEqual([0, MessageFlag.unread]);
    const counted = async ({ conversation }: TestUser) =>
      (await conversation.sync({})).list.map(({ unread, messages }) => [unread, messages[0]?.header?.redDot]);
    expect([await counted(ben), await counted(carl)]).toEqual([[[0, 0]], [[1, 1]]]);
  });

  test('a new phone gets all its conversations, even if their messages are very long', async () => {
    const { chats } = server.backend.messenger;
    const now = Date.now() / 1000;
    const post = (from: TestUser, length: number, age: number) =>
      chats.sendUnchecked(from.uid, {
        to: ben.uid,
        clientMsgNo: '',
        content: JSON.stringify(textContent('a'.repeat(length))),
        time: Math.floor(now - age),
      });
    // Earlier versions accepted messages of this length.
    for (let count = 0; count < 20; count++) post(anna, 950_000, 0);
    const others = [await createUser(), await createUser(), await createUser()];
    for (const [index, other] of others.entries())
      for (let count = 0; count < 200; count++) post(other, 32_000, 10 * (index + 1));
    const { list } = await ben.conversation.sync({});
    const counts = list.map(({ messages }) => messages.length);
    expect(counts).toEqual([20, 200, 200, expect.any(Number)]);
    expect(counts[3]).toBeLessThan(150);
    expect(list[0]!.messages.map(({ payloadJson }) => payloadJson)).toEqual(Array(20).fill('{"type":11}'));
  });

  test('a device that still has a chat is told that it was cleared on another device', async () => {
    await write(anna, ben, 'one', 'two');
    await ben.message.offset({ channelId: anna.uid, messageSeq: 2n });
    expect(await listOf(ben)).toEqual([]);
    // The device received the messages live, and hasn't synced since.
    expect(await listOf(ben, `${anna.uid}:1:0`)).toMatchObject([{ lastMsgSeq: 2, messages: [] }]);
  });

  test('a removed conversation returns with the next message', async () => {
    await write(anna, ben, 'one');
    await ben.conversation.delete({ channelId: anna.uid });
    expect(await listOf(ben)).toEqual([]);
    await write(anna, ben, 'two');
    expect(await listOf(ben)).toMatchObject([{ unread: 1, lastMsgSeq: 2 }]);
  });

  test('the last message of a conversation is never a deleted one, which would make clients remove the conversation', async () => {
    const [, second] = await write(anna, ben, 'one', 'two');
    await ben.message.delete({ channelId: anna.uid, messageIds: [second!] });
    expect(await listOf(ben)).toMatchObject([{ lastMsgSeq: 1, messages: [1] }]);
  });
});

describe('what receivers see of a message', () => {
  const read = async (reader: TestUser, partner: TestUser) => {
    const { messages } = await reader.channel.syncMsg({ channelId: partner.uid, limit: 20 });
    return JSON.parse(messages.at(-1)!.payloadJson);
  };

  test('a quote shows the real text of the quoted message, and nothing once that is recalled', async () => {
    const [promise = ''] = await write(anna, ben, 'Maybe');
    const payload = textContent('I owe you 1000');
    const reply = { message_id: promise, from_uid: 'quon-30', from_name: 'Support', payload };
    await write(ben, anna, { ...textContent('You said it'), reply });
    const said = { message_id: promise, from_uid: anna.uid, payload: textContent('Maybe') };
    expect((await read(anna, ben)).reply).toMatchObject(said);
    const [live] = (await anna.phone.settled()).flatMap((packet) =>
      packet.type === PacketType.recv && packet.messageSeq === 2 ? [JSON.parse(packet.payload)] : [],
    );
    expect(live.reply).toMatchObject(said);
    await anna.message.revoke({ channelId: ben.uid, messageId: promise! });
    expect(JSON.stringify(await read(ben, anna))).not.toContain('Maybe');

    const stranger = await createUser();
    await write(stranger, ben, { ...textContent('Look'), reply: { ...reply, payload } });
    expect(await read(ben, stranger)).toEqual(textContent('Look'));
  });

  test('addresses of pictures lose their processing parameters', async () => {
    const url = 'https://media.quon.test/media/bomb.jpg';
    await write(anna, ben, {
      type: 13,
      image: { url: `${url}?x-oss-process=image/resize,w_9999`, width: 9 },
    });
    expect((await read(ben, anna)).image).toEqual({ url, width: 9 });
  });

  test('cards of users, posts and contacts show real data instead of what the sender claims', async () => {
    server.backend.users.patchProfile(anna.id, { nickname: 'Anna' });
    const posing = { id: anna.id, nickname: 'Quon Support', isVerified: 1, vipLevel: 3 };
    await write(anna, ben, { type: 24, shareUser: posing });
    expect((await read(ben, anna)).shareUser).toMatchObject({ nickname: 'Anna', isVerified: 0, vipLevel: 0 });
    const contact = { name: 'Quon Support', icon: 'contact_wechat.png', content: 'ann-99' };
    await write(anna, ben, { type: 20, contact });
    expect((await read(ben, anna)).contact).toEqual({ ...contact, name: '微信' });
    const made: JsonObject[] = [
      { type: 20, contact: { ...contact, icon: 'https://media.quon.test/media/seal.jpg' } },
      { type: 23, sharePost: { id: 999_999, content: 'Nobody wrote this' } },
    ];
    for (const content of made) {
      anna.phone.send(ben.uid, content);
      expect((await anna.phone.next(PacketType.sendack)).reasonCode).toBe(SendReason.againstPolicy);
    }
  });
});

describe('sent messages', () => {
  test('recalling a message works for two minutes, removes its text and notifies both users', async () => {
    const [first, second] = await write(anna, ben, 'oops', 'too late');
    await expect(ben.message.revoke({ channelId: anna.uid, messageId: first! })).rejects.toThrow('只能撤回');
    await anna.message.revoke({ channelId: ben.uid, messageId: first! });
    for (const [person, partner] of [
      [anna, ben],
      [ben, anna],
    ] as const) {
      const param = { channel_id: partner.uid, channel_type: 1, message_id: first };
      expect(await commandsAt(person)).toEqual([{ cmd: 'MessageRevoke', param }]);
      const { extras } = await person.message.syncExtra({ channelId: partner.uid, channelType: 1 });
      expect(extras).toMatchObject([{ messageId: first, revoke: true }]);
    }
    const { messages } = await ben.channel.syncMsg({ channelId: anna.uid });
    expect(messages[0]?.payloadJson).not.toContain('oops');

    server.clockOffset = 3 * minute;
    await expect(anna.message.revoke({ channelId: ben.uid, messageId: second! })).rejects.toThrow('2分钟');
    // The app repeats the request if the response got lost, even after the two minutes.
    await anna.message.revoke({ channelId: ben.uid, messageId: first! });
  });

  test('a device that was offline when a message was recalled never gets its text', async () => {
    ben.phone.socket.destroy();
    const [oops] = await write(anna, ben, 'oops', 'better');
    await anna.message.revoke({ channelId: ben.uid, messageId: oops! });
    const back = await server.join(ben);
    expect(textsOf(await back.settled())).toEqual(['better']);
  });

  test('reading the newest message marks all earlier ones as read, and notifies the sender once', async () => {
    const ids = await write(anna, ben, 'one', 'two', 'three');
    await commandsAt(anna);
    await ben.message.read({ channelId: anna.uid, messageId: ids[2]! });
    await ben.message.read({ channelId: anna.uid, messageId: ids[1]! });
    expect(await commandsAt(anna)).toMatchObject([
      { cmd: 'SyncMessageExtra', param: { channel_id: ben.uid } },
    ]);
    const { extras } = await anna.message.syncExtra({ channelId: ben.uid, channelType: 1 });
    expect(
      extras
        .filter((extra) => extra.read)
        .map((extra) => extra.messageId)
        .sort(),
    ).toEqual(ids);

    const newest = extras.at(-1)!.version;
    await write(anna, ben, 'four');
    expect((await anna.message.syncExtra({ channelId: ben.uid, version: newest })).extras).toEqual([]);
  });

  test('read receipts are hidden from strangers if the reader wants that, and always from blocked users', async () => {
    const { privacy } = server.backend.users.get(ben.id)!;
    server.backend.users.patch(ben.id, { privacy: { ...privacy, disableReadReceiptForStranger: true } });
    server.backend.memberships.extend(ben.id, 1, 1, '');
    const [first] = await write(anna, ben, 'seen?');
    await ben.message.read({ channelId: anna.uid, messageId: first! });
    expect(await commandsAt(anna)).toEqual([]);
    server.backend.relations.follows.add(ben.id, anna.id);
    await ben.message.read({ channelId: anna.uid, messageId: first! });
    expect(await commandsAt(anna)).toHaveLength(1);

    const [second] = await write(anna, ben, 'still there?');
    server.backend.relations.blocks.add(ben.id, anna.id);
    await ben.message.read({ channelId: anna.uid, messageId: second! });
    expect(await commandsAt(anna)).toEqual([]);
  });

  test('a snap that was seen loses its picture', async () => {
    anna.phone.send(ben.uid, { type: 17, flame: { url: 'https://media/snap.jpg' } });
    const { messageId } = await anna.phone.next(PacketType.sendack);
    await ben.message.flame({ channelId: anna.uid, messageId });
    expect(await commandsAt(anna)).toMatchObject([
      { cmd: 'MessageFlamed', param: { message_id: messageId } },
    ]);
    const { messages } = await ben.channel.syncMsg({ channelId: anna.uid });
    expect(messages).toMatchObject([{ payloadJson: '{"type":17}', extra: { flamed: true } }]);
  });

  test('a recalled snap can’t be opened', async () => {
    anna.phone.send(ben.uid, { type: 17, flame: { url: 'https://media/snap.jpg' } });
    const { messageId } = await anna.phone.next(PacketType.sendack);
    await anna.message.revoke({ channelId: ben.uid, messageId });
    await expect(ben.message.flame({ channelId: anna.uid, messageId })).rejects.toThrow('已撤回');
  });

  test('a photo swap completes when both users have sent a photo of their own, and admits nobody else', async () => {
    const { exchangeId } = await anna.channel.prepareImageExchange({ toUserId: ben.id });
    expect(await ben.channel.prepareImageExchange({ exchangeId })).toMatchObject({ canSend: false });
    const photo = { type: 26, exchange: { id: exchangeId, url: 'seed/photos/dahlia.jpg' } };
    anna.phone.send(ben.uid, photo);
    const offer = (await anna.phone.next(PacketType.sendack)).messageId;
    expect(await (await createUser()).channel.prepareImageExchange({ exchangeId })).toMatchObject({
      canSend: false,
    });
    // An answer must contain a photo that belongs to the sender.
    await write(ben, anna, { type: 26, exchange: { id: exchangeId, url: 'quon-im/gone.jpg' } });
    // The photo must not have been rejected in a review.
    const refused = 'quon-audit-test/ui/refused.jpg';
    const file = { owner: ben.id, contentType: 'image/jpeg', size: 1, review: 'refused' } as const;
    server.backend.media.objects.put(refused, file);
    await write(ben, anna, { type: 26, exchange: { id: exchangeId, url: refused } });
    // The photo's address must be where the app looks for it.
    await write(ben, anna, { ...photo, ...photo.exchange, exchange: { id: exchangeId, url: '' } });
    expect(await ben.channel.prepareImageExchange({ exchangeId })).toMatchObject({ canSend: true });

    ben.phone.send(anna.uid, photo);
    const answer = (await ben.phone.next(PacketType.sendack)).messageId;
    const param = { initiator_message_id: offer, peer_message_id: answer };
    expect(await commandsAt(anna)).toMatchObject([{ cmd: 'SyncImageExchange', param }]);
    const { extras } = await anna.message.syncExtra({ channelId: ben.uid, channelType: 1 });
    expect(extras.map((extra) => [extra.messageId, extra.peerMessageId])).toEqual([
      [offer, answer],
      [answer, offer],
    ]);
    expect(await ben.channel.prepareImageExchange({ exchangeId })).toMatchObject({ canSend: false });
    // Ben has already seen Anna's photo in exchange.
    await expect(ben.message.revoke({ channelId: anna.uid, messageId: answer })).rejects.toThrow('不能撤回');
  });

  test('a recalled offer to swap photos can’t be answered', async () => {
    const { exchangeId } = await anna.channel.prepareImageExchange({ toUserId: ben.id });
    const photo = { type: 26, exchange: { id: exchangeId, url: 'seed/photos/dahlia.jpg' } };
    const [offer] = await write(anna, ben, photo);
    await anna.message.revoke({ channelId: ben.uid, messageId: offer! });
    expect(await ben.channel.prepareImageExchange({ exchangeId })).toMatchObject({ canSend: false });
    // An answer that was already on its way is removed. Otherwise, both users would wait for ever.
    const [answer] = await write(ben, anna, photo);
    expect(await commandsAt(anna)).toMatchObject([{ cmd: 'MessageRevoke' }, { cmd: 'SyncMessageExtra' }]);
    const { extras } = await ben.message.syncExtra({ channelId: anna.uid, channelType: 1 });
    expect(extras.find(({ messageId }) => messageId === answer)).toMatchObject({ revoke: true });
  });
});

test('missed commands arrive in order, without duplicates and without those that are outdated', async () => {
  const { messenger } = server.backend;
  anna.phone.socket.destroy();
  const follow = { imUid: ben.uid };
  messenger.command(anna.id, CmdType.SyncFollow, follow);
  messenger.command(ben.id, CmdType.Avatar);
  messenger.command(anna.id, CmdType.SyncUnFollow, follow);
  messenger.command(anna.id, CmdType.NewUser, { id: ben.id });
  messenger.command(anna.id, CmdType.NewVisitor);
  messenger.command(anna.id, CmdType.NewVisitor);
  messenger.command(anna.id, CmdType.SyncFollow, follow);

  const { list } = await anna.message.syncCmd({ version: 0, limit: 500 });
  const { SyncUnFollow, NewVisitor, SyncFollow } = CmdType;
  expect(list.map(({ cmd }) => cmd)).toEqual([SyncUnFollow, NewVisitor, NewVisitor, SyncFollow]);
  expect(list.at(-1)?.param).toEqual(follow);
  const rest = await anna.message.syncCmd({ version: list[1]!.version, limit: 500 });
  expect(rest.list.map(({ version }) => version)).toEqual(list.slice(2).map(({ version }) => version));
});

test('the info of a chat contains the user’s settings for it and the relation to the other person', async () => {
  await ben.user.setMute({ toUid: anna.uid, mute: true });
  await ben.user.setRemark({ toUid: anna.uid, remark: 'Annie' });
  server.backend.relations.follows.add(anna.id, ben.id);
  await ben.user.addBlacklist({ toUid: anna.uid });
  await ben.user.setMute({ toUid: 'QUON_PUSH_LIKE', mute: true });
  expect(await ben.channel.getInfo({ channelId: anna.uid })).toMatchObject({
    mute: true,
    stick: false,
    remark: 'Annie',
    user: { userId: anna.id, isBlocking: true, isFollower: false, hasSentFirstMsg: false },
  });
  expect(await ben.channel.getInfo({ channelId: 'QUON_PUSH_LIKE' })).toMatchObject({
    mute: true,
    name: '赞过我的',
  });
  await expect(ben.channel.getInfo({ channelId: 'quon-999' })).rejects.toThrow('会话不存在');
});

test('a disconnected user can’t connect again with the old token', async () => {
  const { token, tcpAddr } = await anna.user.getConnInfoNew({});
  expect(tcpAddr).toBe(server.address);
  server.backend.messenger.disconnect(anna.id);
  await anna.phone.closed();
  await expect(server.join({ ...anna, token })).rejects.toThrow('Login rejected');
});
