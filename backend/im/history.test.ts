/*
 * Checks what the server returns from stored messages: pages of a chat's history, requests by
 * outsiders, and the conversation sync of a returning device. The tests write messages through a
 * user's client or directly on the backend, then read them back as one particular user. Clearing,
 * deleting, blocking and reading change only that user's view, so some tests also compare what
 * another member sees. Sequence numbers start at 1 in each chat and connect these features: they
 * select pages, mark how far a chat was cleared and tell the sync what a device already has.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ChannelType, PullMode } from '@/api/schema/gen/im/v1/im_pb';
import { MessageFlag, PacketType } from '@/im/client/wire/packets';
import { TextContent } from '@/im/contents';
import { MAX_SYNC_CHARACTERS } from './history';
import { historyOf, newCommandsFor, type PhoneUser, send, sendTexts, TestPhones } from './testPhones';
import { textContent } from './textContent';

let server: TestPhones;
let anna: PhoneUser;
let ben: PhoneUser;

beforeEach(async () => {
  server = await TestPhones.start();
  anna = await server.connectUser();
  ben = await server.connectUser();
});
afterEach(() => server.end());

const GROUP = 'group-1';

/**
 * Both ends are included: `numbersFrom(31, 50)` gives 20 numbers, the size of a full page in the
 * cases below.
 */
const numbersFrom = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

describe('a page of the message history', () => {
  // `end` is exclusive in both directions. Leaving it out sends 0, which sets no limit.
  interface Range {
    start: number;
    end?: number;
    expected: number[];
  }
  // All cases read from a chat with messages 1 to 50. The start itself belongs to the page: 30
  // going back gives 11 to 30, and 10 going forward gives 10 to 29. A start beyond the newest
  // message acts like 50 when going back, but yields nothing when going forward.
  test.each<[content: string, direction: 'older' | 'newer', Range]>([
    ['the newest messages if no start is given', 'older', { start: 0, expected: numbersFrom(31, 50) }],
    ['the newest messages if the start is negative', 'older', { start: -1, expected: numbersFrom(31, 50) }],
    ['the start and older messages', 'older', { start: 30, expected: numbersFrom(11, 30) }],
    ['fewer messages at the beginning of the chat', 'older', { start: 5, expected: numbersFrom(1, 5) }],
    ['the start and newer messages', 'newer', { start: 10, expected: numbersFrom(10, 29) }],
    ['fewer messages at the end of the chat', 'newer', { start: 45, expected: numbersFrom(45, 50) }],
    ['nothing if the start is after the newest message', 'newer', { start: 51, expected: [] }],
    [
      'older messages, without the end of the range',
      'older',
      { start: 30, end: 25, expected: numbersFrom(26, 30) },
    ],
    [
      'the newest messages, without the end of the range',
      'older',
      { start: 99, end: 45, expected: numbersFrom(46, 50) },
    ],
    [
      'newer messages, without the end of the range',
      'newer',
      { start: 10, end: 15, expected: numbersFrom(10, 14) },
    ],
  ])('contains %s', async (_, direction, { start, end = 0, expected }) => {
    for (const number of numbersFrom(1, 50))
      server.backend.messenger.sendAs(anna.uid, ben.uid, textContent(String(number)));
    const page = await historyOf(ben, anna.uid, {
      pullMode: direction === 'newer' ? PullMode.PullModeUp : PullMode.PullModeDown,
      startMessageSeq: BigInt(start),
      endMessageSeq: BigInt(end),
    });
    expect(page.map(({ messageSeq }) => Number(messageSeq))).toEqual(expected);
  });

  test('leaves out messages from before the user cleared the chat', async () => {
    await sendTexts(anna, ben, 'one', 'two', 'three');
    // Message 2 is cleared too. The limit belongs to Ben's view, so Anna still sees all three
    // messages.
    await ben.message.offset({ channelId: anna.uid, messageSeq: 2n });
    expect((await historyOf(ben, anna.uid)).map(({ messageSeq }) => messageSeq)).toEqual([3n]);
    expect(await historyOf(anna, ben.uid)).toHaveLength(3);
  });

  test('marks deleted messages as deleted and leaves out their text', async () => {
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
  test('can’t load the chat’s messages, recall them or mark them as read', async () => {
    const messageId = await send(anna, ben, 'private');
    const outsider = await server.connectUser();
    // In a chat between two people, the channel ID is the partner's uid. The outsider's requests
    // therefore refer to the outsider's own empty chat with Anna or Ben, where this message ID
    // doesn't exist.
    for (const channelId of [anna.uid, ben.uid]) {
      const request = { channelId, messageId };
      await expect(outsider.message.revoke(request)).rejects.toMatchObject({ code: Code.NotFound });
      await expect(outsider.message.read(request)).rejects.toMatchObject({ code: Code.NotFound });
      expect(await historyOf(outsider, channelId)).toEqual([]);
    }
  });

  test('can’t load the messages of a group chat', async () => {
    server.createGroup(GROUP, [anna, ben]);
    server.backend.messenger.sendAs(anna.uid, GROUP, textContent('members only'));
    // Shows that the message is in the group, so the outsider's empty result comes from the
    // missing membership.
    expect(await historyOf(ben, GROUP)).toHaveLength(1);
    expect(await historyOf(await server.connectUser(), GROUP)).toEqual([]);
  });
});

describe('a device that syncs its conversations', () => {
  /** The key tells the server the sequence number of the latest message that the device has in a chat. */
  const syncKey = (partner: PhoneUser, latestSeq: number) =>
    `${partner.uid}:${ChannelType.ChannelTypePerson}:${latestSeq}`;

  // Without a key, the device claims to have nothing and gets whole conversations. A sync with a
  // key also sets `onlyUnread`.
  async function conversationsOf({ conversation }: PhoneUser, lastMsgSeqs = '') {
    const request = { lastMsgSeqs, msgCount: 200, onlyUnread: lastMsgSeqs !== '' };
    const { list } = await conversation.sync(request);
    return list.map(({ channelId, unread, lastMsgSeq, messages }) => ({
      channelId,
      unread,
      lastMsgSeq,
      messages: messages.map(({ messageSeq }) => Number(messageSeq)),
    }));
  }

  test('receives only the messages that are missing on the device', async () => {
    await sendTexts(anna, ben, 'one', 'two', 'three');
    await send(ben, anna, 'four');
    // Ben's own 'four' is the latest message but doesn't count as unread. The count doesn't depend
    // on the key: after message 2, only 3 and 4 are sent, but the count is still 3.
    const conversation = { channelId: anna.uid, unread: 3, lastMsgSeq: 4 };
    expect(await conversationsOf(ben)).toEqual([{ ...conversation, messages: [1, 2, 3, 4] }]);
    expect(await conversationsOf(ben, syncKey(anna, 2))).toEqual([{ ...conversation, messages: [3, 4] }]);
  });

  test('gets an unread count of 0 for a conversation that was read on another device', async () => {
    await send(anna, ben, 'one');
    await ben.conversation.clearUnread({ channelId: anna.uid });
    // The chat is listed although no message is missing and none is unread. Otherwise this device
    // wouldn't learn that its old count is outdated.
    expect(await conversationsOf(ben, syncKey(anna, 1))).toEqual([
      { channelId: anna.uid, unread: 0, lastMsgSeq: 1, messages: [] },
    ]);
  });

  test('gets an unread count without group messages from blocked users', async () => {
    const carl = await server.connectUser();
    server.createGroup(GROUP, [anna, ben, carl]);
    server.backend.relations.blocks.add(ben.id, anna.id);
    server.backend.messenger.sendAs(anna.uid, GROUP, textContent('hello'));
    // The unread state is reported in three places: the live packet, the conversation and the
    // message header. They have to agree, or a device's count would depend on how it received the
    // message.
    const unreadFor = async (reader: PhoneUser) => {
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

  test('gets fewer messages from its oldest chats if the response would be too large', async () => {
    const others = [await server.connectUser(), await server.connectUser(), await server.connectUser()];
    const now = Date.now() / 1000;
    const content = JSON.stringify(textContent('a'.repeat(32_000)));
    for (const [index, other] of others.entries()) {
      // The first chat is the newest, and each further one is 10 seconds older, so the third is
      // the one to be shortened.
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
    // The 600 messages together exceed the limit. The two newer chats use up 400 of the messages
    // that fit, and the oldest chat gets the rest.
    const fittingMessages = Math.floor(MAX_SYNC_CHARACTERS / content.length);
    expect(list.map(({ messages }) => messages.length)).toEqual([200, 200, fittingMessages - 400]);
  });

  test('gets a huge message without its text, so that the sync doesn’t fail', async () => {
    // This is far less than the 400 messages of 32,000 characters that fit in the test above. The
    // text is left out because of the size of the single message, not of the whole response.
    const content = JSON.stringify(textContent('a'.repeat(950_000)));
    const message = { to: ben.uid, clientMsgNo: '', content };
    server.backend.messenger.chats.sendUnchecked(anna.uid, message);
    const { list } = await ben.conversation.sync({});
    expect(list[0]!.messages).toMatchObject([{ payloadJson: JSON.stringify({ type: TextContent.type }) }]);
  });

  test('is told which chats the user has cleared on another device', async () => {
    await sendTexts(anna, ben, 'one', 'two');
    await ben.message.offset({ channelId: anna.uid, messageSeq: 2n });
    expect(await conversationsOf(ben)).toEqual([]);
    // The device received both messages live. Its key still has the state of the last sync.
    expect(await conversationsOf(ben, syncKey(anna, 0))).toMatchObject([{ lastMsgSeq: 2, messages: [] }]);
  });

  test('gets a deleted conversation again only when a new message arrives', async () => {
    await send(anna, ben, 'one');
    // Removing the chat also marks message 1 as read, so the count after 'two' is 1 and not 2.
    await ben.conversation.delete({ channelId: anna.uid });
    expect(await conversationsOf(ben)).toEqual([]);
    await send(anna, ben, 'two');
    expect(await conversationsOf(ben)).toMatchObject([{ unread: 1, lastMsgSeq: 2 }]);
  });

  test('doesn’t get a deleted message as the latest message of a chat', async () => {
    const [, second] = await sendTexts(anna, ben, 'one', 'two');
    await ben.message.delete({ channelId: anna.uid, messageIds: [second!] });
    expect(await conversationsOf(ben)).toMatchObject([{ lastMsgSeq: 1, messages: [1] }]);
  });
});

test('reading a chat on one device updates the unread count on the user’s other devices', async () => {
  await send(anna, ben, 'one');
  await ben.conversation.clearUnread({ channelId: anna.uid });
  // The command names the chat from Ben's side, so the channel is Anna's uid. Other commands may
  // arrive as well without failing the test.
  expect(await newCommandsFor(ben)).toContainEqual({
    cmd: 'UnreadClear',
    param: { channel_id: anna.uid, channel_type: ChannelType.ChannelTypePerson },
  });
});
