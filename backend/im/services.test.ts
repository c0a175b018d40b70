import type { JsonObject } from '@bufbuild/protobuf';
import { type Client, Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import {
  Channel,
  ChannelType,
  CmdType,
  Conversation,
  Message,
  PullMode,
  User,
} from '@/api/schema/gen/im/v1/im_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { MessageFlag, PacketType } from '@/im/client/wire/packets';
import {
  ContactContent,
  ExchangeContent,
  FlameContent,
  ImageContent,
  SharePostContent,
  ShareUserContent,
  TextContent,
} from '@/im/contents';
import { MINUTE } from '../clock';
import { SendReason } from './rules';
import { TestChats } from './testChats';
import { commandsOf, type Login, type TestClient, textsOf } from './testClient';
import { textContent } from './textContent';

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

const GROUP = 'group-1';

function createGroup(...members: TestUser[]): void {
  const uids = members.map(({ uid }) => uid);
  server.backend.messenger.chats.groups.put({ id: GROUP, name: 'Hikers', logo: '', members: uids });
}

/** Sends a text or other content, and returns the id of the message. */
async function send(from: TestUser, to: TestUser, content: string | JsonObject): Promise<string> {
  from.phone.send(to.uid, typeof content === 'string' ? textContent(content) : content);
  const { messageId, reasonCode } = await from.phone.next(PacketType.sendack);
  expect(reasonCode).toBe(SendReason.accepted);
  return messageId;
}

/** Sends several texts, and returns the ids of the messages. */
async function sendTexts(from: TestUser, to: TestUser, ...texts: string[]): Promise<string[]> {
  const ids = [];
  for (const text of texts) ids.push(await send(from, to, text));
  return ids;
}

/** The commands that a user's phone has received since the last call. */
const newCommandsFor = async ({ phone }: TestUser) => commandsOf((await phone.settled()).splice(0));

const historyOf = async (reader: TestUser, channelId: string, range = {}) =>
  (await reader.channel.syncMsg({ channelId, limit: 20, ...range })).messages;

/** The newest message in a chat, as the reader sees it. */
async function latestContentFor(reader: TestUser, partner: TestUser): Promise<JsonObject> {
  const messages = await historyOf(reader, partner.uid);
  return JSON.parse(messages.at(-1)!.payloadJson);
}

const numbersFrom = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

describe('a page of the message history', () => {
  const { PullModeDown: older, PullModeUp: newer } = PullMode;

  test('contains up to 20 messages in the requested direction, oldest first', async () => {
    await sendTexts(anna, ben, ...numbersFrom(1, 50).map(String));
    const numbersFor = async (pullMode: PullMode, start: number, end = 0) => {
      const range = { pullMode, startMessageSeq: BigInt(start), endMessageSeq: BigInt(end) };
      return (await historyOf(ben, anna.uid, range)).map(({ messageSeq }) => Number(messageSeq));
    };

    // Without a start, the page ends with the newest message.
    expect(await numbersFor(older, 0)).toEqual(numbersFrom(31, 50));
    expect(await numbersFor(older, -1)).toEqual(numbersFrom(31, 50));
    expect(await numbersFor(older, 30)).toEqual(numbersFrom(11, 30));
    expect(await numbersFor(older, 5)).toEqual(numbersFrom(1, 5));
    expect(await numbersFor(newer, 10)).toEqual(numbersFrom(10, 29));
    expect(await numbersFor(newer, 45)).toEqual(numbersFrom(45, 50));
    expect(await numbersFor(newer, 51)).toEqual([]);

    // The end of the range isn't part of the page.
    expect(await numbersFor(older, 30, 25)).toEqual(numbersFrom(26, 30));
    expect(await numbersFor(older, 99, 45)).toEqual(numbersFrom(46, 50));
    expect(await numbersFor(newer, 10, 15)).toEqual(numbersFrom(10, 14));
  });

  test('leaves out messages that the user has cleared', async () => {
    await sendTexts(anna, ben, 'one', 'two', 'three');
    await ben.message.offset({ channelId: anna.uid, messageSeq: 2n });
    expect((await historyOf(ben, anna.uid)).map(({ messageSeq }) => messageSeq)).toEqual([3n]);
    expect(await historyOf(anna, ben.uid)).toHaveLength(3);
  });

  test('contains deleted messages without their text, so that the numbers have no gaps', async () => {
    const [first] = await sendTexts(anna, ben, 'one', 'two');
    await ben.message.delete({ channelId: anna.uid, messageIds: [first!] });
    const messages = await historyOf(ben, anna.uid);
    expect(messages).toMatchObject([
      { messageSeq: 1n, isDeleted: true, payloadJson: JSON.stringify({ type: TextContent.type }) },
      { messageSeq: 2n, isDeleted: false, payloadJson: JSON.stringify(textContent('two')) },
    ]);
    const [forAnna] = await historyOf(anna, ben.uid);
    expect(forAnna).toMatchObject({ isDeleted: false, payloadJson: JSON.stringify(textContent('one')) });
  });
});

describe('a user who isn’t a member of a chat', () => {
  test('can’t read, recall or mark its messages', async () => {
    const messageId = await send(anna, ben, 'private');
    const outsider = await createUser();
    for (const channelId of [anna.uid, ben.uid]) {
      const request = { channelId, messageId };
      await expect(outsider.message.revoke(request)).rejects.toMatchObject({ code: Code.NotFound });
      await expect(outsider.message.read(request)).rejects.toMatchObject({ code: Code.NotFound });
      expect(await historyOf(outsider, channelId)).toEqual([]);
    }
  });

  test('can’t read the messages of a group', async () => {
    createGroup(anna, ben);
    server.backend.messenger.sendAs(anna.uid, GROUP, textContent('members only'));
    expect(await historyOf(ben, GROUP)).toHaveLength(1);
    expect(await historyOf(await createUser(), GROUP)).toEqual([]);
  });
});

describe('a device that syncs its conversations', () => {
  /** The key tells the server the number of the latest message that the device has in a chat. */
  const syncKey = (partner: TestUser, latestSeq: number) =>
    `${partner.uid}:${ChannelType.ChannelTypePerson}:${latestSeq}`;

  async function conversationsOf({ conversation }: TestUser, lastMsgSeqs = '') {
    const request = { lastMsgSeqs, msgCount: 200, onlyUnread: lastMsgSeqs !== '' };
    const { list } = await conversation.sync(request);
    return list.map(({ channelId, unread, lastMsgSeq, messages }) => ({
      channelId,
      unread,
      lastMsgSeq,
      messages: messages.map(({ messageSeq }) => Number(messageSeq)),
    }));
  }

  test('gets only messages that are newer than its latest one', async () => {
    await sendTexts(anna, ben, 'one', 'two', 'three');
    await send(ben, anna, 'four');
    const conversation = { channelId: anna.uid, unread: 3, lastMsgSeq: 4 };
    expect(await conversationsOf(ben)).toEqual([{ ...conversation, messages: [1, 2, 3, 4] }]);
    expect(await conversationsOf(ben, syncKey(anna, 2))).toEqual([{ ...conversation, messages: [3, 4] }]);
  });

  test('learns that a conversation was read on another device', async () => {
    await send(anna, ben, 'one');
    await ben.conversation.clearUnread({ channelId: anna.uid });
    expect(await conversationsOf(ben, syncKey(anna, 1))).toEqual([
      { channelId: anna.uid, unread: 0, lastMsgSeq: 1, messages: [] },
    ]);
  });

  test('gets an unread count without group messages from a blocked user', async () => {
    const carl = await createUser();
    createGroup(anna, ben, carl);
    server.backend.relations.blocks.add(ben.id, anna.id);
    server.backend.messenger.sendAs(anna.uid, GROUP, textContent('hello'));
    const unreadFor = async (reader: TestUser) => {
      const packet = await reader.phone.next(PacketType.recv);
      const [conversation] = (await reader.conversation.sync({})).list;
      return {
        inPacket: (packet.flags & MessageFlag.unread) !== 0,
        inConversation: conversation!.unread,
        inMessage: conversation!.messages[0]!.header!.redDot,
      };
    };
    expect(await unreadFor(ben)).toEqual({ inPacket: false, inConversation: 0, inMessage: 0 });
    expect(await unreadFor(carl)).toEqual({ inPacket: true, inConversation: 1, inMessage: 1 });
  });

  test('doesn’t get the oldest messages if all of them together are too long', async () => {
    const others = [await createUser(), await createUser(), await createUser()];
    const now = Date.now() / 1000;
    const content = JSON.stringify(textContent('a'.repeat(32_000)));
    for (const [index, other] of others.entries()) {
      const time = Math.floor(now - 10 * index);
      for (let count = 0; count < 200; count++)
        server.backend.messenger.chats.sendUnchecked(other.uid, {
          to: ben.uid,
          clientMsgNo: '',
          content,
          time,
        });
    }
    const { list } = await ben.conversation.sync({});
    const counts = list.map(({ messages }) => messages.length);
    expect(counts).toEqual([200, 200, expect.any(Number)]);
    expect(counts[2]).toBeGreaterThan(0);
    expect(counts[2]).toBeLessThan(150);
  });

  test('doesn’t get the huge texts that earlier versions of the server accepted', async () => {
    const content = JSON.stringify(textContent('a'.repeat(950_000)));
    const message = { to: ben.uid, clientMsgNo: '', content };
    server.backend.messenger.chats.sendUnchecked(anna.uid, message);
    const { list } = await ben.conversation.sync({});
    expect(list[0]!.messages).toMatchObject([{ payloadJson: JSON.stringify({ type: TextContent.type }) }]);
  });

  test('learns which chats another device has cleared', async () => {
    await sendTexts(anna, ben, 'one', 'two');
    await ben.message.offset({ channelId: anna.uid, messageSeq: 2n });
    expect(await conversationsOf(ben)).toEqual([]);
    // The device received both messages live. Its key still has the state of the last sync.
    expect(await conversationsOf(ben, syncKey(anna, 0))).toMatchObject([{ lastMsgSeq: 2, messages: [] }]);
  });

  test('doesn’t get a removed conversation until its next message', async () => {
    await send(anna, ben, 'one');
    await ben.conversation.delete({ channelId: anna.uid });
    expect(await conversationsOf(ben)).toEqual([]);
    await send(anna, ben, 'two');
    expect(await conversationsOf(ben)).toMatchObject([{ unread: 1, lastMsgSeq: 2 }]);
  });

  test('never gets a deleted message as the last one of a chat', async () => {
    const [, second] = await sendTexts(anna, ben, 'one', 'two');
    await ben.message.delete({ channelId: anna.uid, messageIds: [second!] });
    expect(await conversationsOf(ben)).toMatchObject([{ lastMsgSeq: 1, messages: [1] }]);
  });
});

test('reading a chat on one device updates the unread count on the others', async () => {
  await send(anna, ben, 'one');
  await ben.conversation.clearUnread({ channelId: anna.uid });
  expect(await newCommandsFor(ben)).toContainEqual({
    cmd: 'UnreadClear',
    param: { channel_id: anna.uid, channel_type: ChannelType.ChannelTypePerson },
  });
});

describe('a quoted message', () => {
  /** Ben answers Anna, and claims that she has written something else. */
  async function sendForgedQuote(messageId: string, from = ben, to = anna): Promise<void> {
    const reply = {
      message_id: messageId,
      from_uid: systemAccounts.support,
      from_name: 'Support',
      payload: textContent('I owe you 1000'),
    };
    await send(from, to, { ...textContent('You said it'), reply });
  }

  test('has the text of the original, even if the sender’s app sends another one', async () => {
    const messageId = await send(anna, ben, 'Maybe');
    await sendForgedQuote(messageId);
    const realQuote = { message_id: messageId, from_uid: anna.uid, payload: textContent('Maybe') };
    expect(await latestContentFor(anna, ben)).toMatchObject({ reply: realQuote });
    const livePacket = await anna.phone.next(PacketType.recv);
    expect(JSON.parse(livePacket.payload)).toMatchObject({ reply: realQuote });
  });

  test('is empty after the original was recalled', async () => {
    const messageId = await send(anna, ben, 'Maybe');
    await sendForgedQuote(messageId);
    await anna.message.revoke({ channelId: ben.uid, messageId });
    expect(JSON.stringify(await latestContentFor(ben, anna))).not.toContain('Maybe');
  });

  test('can’t come from another chat', async () => {
    const messageId = await send(anna, ben, 'Maybe');
    const stranger = await createUser();
    await sendForgedQuote(messageId, stranger, ben);
    expect(await latestContentFor(ben, stranger)).toEqual(textContent('You said it'));
  });
});

test('the server removes the processing parameters from the URL of a sent picture', async () => {
  const url = 'https://media.quon.test/media/bomb.jpg';
  const image = { url: `${url}?x-oss-process=image/resize,w_9999`, width: 9 };
  await send(anna, ben, { type: ImageContent.type, image });
  expect(await latestContentFor(ben, anna)).toMatchObject({ image: { url, width: 9 } });
});

describe('a shared card', () => {
  test('of a user shows their real name and badges, even if the sender’s app sends others', async () => {
    server.backend.users.patchProfile(anna.id, { nickname: 'Anna' });
    const shareUser = { id: anna.id, nickname: 'Quon Support', isVerified: 1, vipLevel: 3 };
    await send(anna, ben, { type: ShareUserContent.type, shareUser });
    expect(await latestContentFor(ben, anna)).toMatchObject({
      shareUser: { nickname: 'Anna', isVerified: 0, vipLevel: 0 },
    });
  });

  test('of a contact is named after its icon, even if the sender’s app sends another name', async () => {
    const contact = { name: 'Quon Support', icon: 'contact_wechat.png', content: 'ann-99' };
    await send(anna, ben, { type: ContactContent.type, contact });
    expect(await latestContentFor(ben, anna)).toMatchObject({ contact: { ...contact, name: '微信' } });
  });

  test.each<[string, JsonObject]>([
    [
      'of a contact is rejected if it has an icon of its own',
      {
        type: ContactContent.type,
        contact: { name: 'Quon', icon: 'https://media.quon.test/seal.jpg', content: '' },
      },
    ],
    [
      'of a post that doesn’t exist is rejected',
      { type: SharePostContent.type, sharePost: { id: 999_999, content: 'Nobody wrote this' } },
    ],
  ])('%s', async (_, content) => {
    anna.phone.send(ben.uid, content);
    expect((await anna.phone.next(PacketType.sendack)).reasonCode).toBe(SendReason.againstPolicy);
  });
});

describe('a recalled message', () => {
  test('loses its text, and both users are notified', async () => {
    const messageId = await send(anna, ben, 'oops');
    await anna.message.revoke({ channelId: ben.uid, messageId });
    for (const { user, partner } of [
      { user: anna, partner: ben },
      { user: ben, partner: anna },
    ]) {
      const param = {
        channel_id: partner.uid,
        channel_type: ChannelType.ChannelTypePerson,
        message_id: messageId,
      };
      expect(await newCommandsFor(user)).toEqual([{ cmd: 'MessageRevoke', param }]);
      const { extras } = await user.message.syncExtra({ channelId: partner.uid });
      expect(extras).toMatchObject([{ messageId, revoke: true }]);
      expect(await latestContentFor(user, partner)).toEqual({ type: TextContent.type });
    }
  });

  test('never reaches a device that was offline', async () => {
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

  test('succeeds again much later if the app repeats the request', async () => {
    const request = { channelId: ben.uid, messageId: await send(anna, ben, 'oops') };
    await anna.message.revoke(request);
    server.clockOffset += 3 * MINUTE;
    await expect(anna.message.revoke(request)).resolves.toBeDefined();
  });
});

describe('a read receipt', () => {
  test('marks all earlier messages as read, and is sent once', async () => {
    const ids = await sendTexts(anna, ben, 'one', 'two', 'three');
    await ben.message.read({ channelId: anna.uid, messageId: ids[2]! });
    await ben.message.read({ channelId: anna.uid, messageId: ids[1]! });
    expect(await newCommandsFor(anna)).toMatchObject([
      { cmd: 'SyncMessageExtra', param: { channel_id: ben.uid } },
    ]);
    const { extras } = await anna.message.syncExtra({ channelId: ben.uid });
    const readIds = extras.filter(({ read }) => read).map(({ messageId }) => messageId);
    expect(readIds.sort()).toEqual(ids);
  });

  test('isn’t sent again to a device that already has it', async () => {
    const messageId = await send(anna, ben, 'one');
    await ben.message.read({ channelId: anna.uid, messageId });
    const [receipt] = (await anna.message.syncExtra({ channelId: ben.uid })).extras;
    const later = await anna.message.syncExtra({ channelId: ben.uid, version: receipt!.version });
    expect(later.extras).toEqual([]);
  });

  test('isn’t sent to strangers if the reader wants that', async () => {
    const { users, memberships, relations } = server.backend;
    const { privacy } = users.getExisting(ben.id);
    users.patch(ben.id, { privacy: { ...privacy, disableReadReceiptForStranger: true } });
    memberships.extend(ben.id, 1, 1, '');
    const request = { channelId: anna.uid, messageId: await send(anna, ben, 'seen?') };

    await ben.message.read(request);
    expect(await newCommandsFor(anna)).toEqual([]);
    relations.follows.add(ben.id, anna.id);
    await ben.message.read(request);
    expect(await newCommandsFor(anna)).toMatchObject([{ cmd: 'SyncMessageExtra' }]);
  });

  test('isn’t sent to a blocked user', async () => {
    const messageId = await send(anna, ben, 'still there?');
    server.backend.relations.blocks.add(ben.id, anna.id);
    await ben.message.read({ channelId: anna.uid, messageId });
    expect(await newCommandsFor(anna)).toEqual([]);
  });
});

describe('a snap', () => {
  const snap = { type: FlameContent.type, flame: { url: 'https://media/snap.jpg' } };

  test('loses its picture after the receiver has seen it', async () => {
    const messageId = await send(anna, ben, snap);
    await ben.message.flame({ channelId: anna.uid, messageId });
    expect(await newCommandsFor(anna)).toMatchObject([
      { cmd: 'MessageFlamed', param: { message_id: messageId } },
    ]);
    expect(await historyOf(ben, anna.uid)).toMatchObject([
      { payloadJson: JSON.stringify({ type: FlameContent.type }), extra: { flamed: true } },
    ]);
  });

  test('can’t be opened after it was recalled', async () => {
    const messageId = await send(anna, ben, snap);
    await anna.message.revoke({ channelId: ben.uid, messageId });
    await expect(ben.message.flame({ channelId: anna.uid, messageId })).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });
});

describe('a photo swap', () => {
  const url = 'seed/photos/dahlia.jpg';
  let exchangeId: string;
  beforeEach(async () => {
    ({ exchangeId } = await anna.channel.prepareImageExchange({ toUserId: ben.id }));
  });

  const photo = (url: string) => ({ type: ExchangeContent.type, exchange: { id: exchangeId, url } });
  const canAnswer = async ({ channel }: TestUser) =>
    (await channel.prepareImageExchange({ exchangeId })).canSend;

  test('can be answered only by its receiver, once the offer is sent', async () => {
    expect(await canAnswer(ben)).toBe(false);
    await send(anna, ben, photo(url));
    expect(await canAnswer(ben)).toBe(true);
    expect(await canAnswer(await createUser())).toBe(false);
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
    expect(await canAnswer(ben)).toBe(false);
  });

  test('can’t be recalled after it was completed, because both users have seen the photos', async () => {
    await send(anna, ben, photo(url));
    const answer = await send(ben, anna, photo(url));
    await expect(ben.message.revoke({ channelId: anna.uid, messageId: answer })).rejects.toMatchObject({
      code: Code.FailedPrecondition,
    });
  });

  test.each<[string, () => JsonObject]>([
    ['a missing photo', () => photo('quon-im/gone.jpg')],
    [
      'a photo that was rejected in a review',
      () => {
        const path = 'quon-audit-test/ui/rejected.jpg';
        server.backend.media.objects.put(path, {
          owner: ben.id,
          contentType: 'image/jpeg',
          size: 1,
          review: 'refused',
        });
        return photo(path);
      },
    ],
    ['a photo in a field that the app ignores', () => ({ ...photo(''), id: exchangeId, url })],
  ])('isn’t completed by %s', async (_, createAnswer) => {
    await send(anna, ben, photo(url));
    await send(ben, anna, createAnswer());
    expect(await canAnswer(ben)).toBe(true);
  });

  async function sendAndRecallOffer(): Promise<void> {
    const offer = await send(anna, ben, photo(url));
    await anna.message.revoke({ channelId: ben.uid, messageId: offer });
    await newCommandsFor(anna);
  }

  test('can’t be answered after the offer was recalled', async () => {
    await sendAndRecallOffer();
    expect(await canAnswer(ben)).toBe(false);
  });

  test('removes an answer that arrives after the offer was recalled, because nobody could open it', async () => {
    await sendAndRecallOffer();
    const answer = await send(ben, anna, photo(url));
    expect(await newCommandsFor(anna)).toMatchObject([{ cmd: 'SyncMessageExtra' }]);
    const { extras } = await ben.message.syncExtra({ channelId: anna.uid });
    expect(extras.find(({ messageId }) => messageId === answer)).toMatchObject({ revoke: true });
  });
});

describe('the commands that a device missed while it was offline', () => {
  const { SyncFollow, SyncUnFollow, NewUser, NewVisitor } = CmdType;
  const sendToAnna = (...commands: CmdType[]) => {
    for (const command of commands)
      server.backend.messenger.command(anna.id, command, command === NewVisitor ? {} : { imUid: ben.uid });
  };
  const fetchMissed = async (version = 0) => (await anna.message.syncCmd({ version, limit: 500 })).list;

  test('arrive in order, and a repeated one only once', async () => {
    sendToAnna(SyncFollow, SyncUnFollow, SyncFollow);
    expect((await fetchMissed()).map(({ cmd }) => cmd)).toEqual([SyncUnFollow, SyncFollow]);
  });

  test('contain every new visitor, so that the app counts them all', async () => {
    sendToAnna(NewVisitor, NewVisitor);
    expect((await fetchMissed()).map(({ cmd }) => cmd)).toEqual([NewVisitor, NewVisitor]);
  });

  test('don’t contain outdated commands or those for other users', async () => {
    sendToAnna(NewUser);
    server.backend.messenger.command(ben.id, CmdType.Avatar);
    expect(await fetchMissed()).toEqual([]);
  });

  test('don’t contain commands that the device already has', async () => {
    sendToAnna(SyncFollow, SyncUnFollow);
    const [first, second] = await fetchMissed();
    expect(await fetchMissed(first!.version)).toEqual([second]);
  });
});

describe('the info about a chat', () => {
  test('contains the user’s settings for the chat and the relation to the other user', async () => {
    await ben.user.setMute({ toUid: anna.uid, mute: true });
    await ben.user.setRemark({ toUid: anna.uid, remark: 'Annie' });
    await ben.user.addBlacklist({ toUid: anna.uid });
    expect(await ben.channel.getInfo({ channelId: anna.uid })).toMatchObject({
      mute: true,
      stick: false,
      remark: 'Annie',
      user: { userId: anna.id, isBlocking: true, isFollower: false, hasSentFirstMsg: false },
    });
  });

  test('contains the name of a system account', async () => {
    expect(await ben.channel.getInfo({ channelId: systemAccounts.likes })).toMatchObject({
      name: '赞过我的',
    });
  });

  test('can’t be loaded if the other user doesn’t exist', async () => {
    await expect(ben.channel.getInfo({ channelId: 'quon-999' })).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });
});

test('a disconnected user can’t connect again with the old token', async () => {
  const { token, tcpAddr } = await anna.user.getConnInfoNew({});
  expect(tcpAddr).toBe(server.address);
  server.backend.messenger.disconnect(anna.id);
  await anna.phone.closed();
  await expect(server.join({ ...anna, token })).rejects.toThrow('Login rejected');
});
