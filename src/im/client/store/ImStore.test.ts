import { create } from '@bufbuild/protobuf';
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { beforeEach, describe, expect, it } from 'vitest';
import { MessageExtraSchema } from '@/api/schema/gen/im/v1/im_pb';
import { encodeMessagePayload, ImageContent, TextContent } from '@/im/contents';
import { MessageFlag } from '../wire/packets';
import { ImStore } from './ImStore';
import { emptyMessage } from './incoming';
import { migrate } from './migrate';
import { ChannelType, type MessageRecord, MessageStatus } from './records';
import { SqliteHandle } from './SqlHandle';
import { schemaScripts } from './sql';
import { ANN, conversation, info, ME, packet, range, text } from './testRecords';

const sqlite = await sqlite3InitModule();
const chat = { channelId: ANN, channelType: 1 };
let db: SqliteHandle;
let store: ImStore;

function openStore() {
  db = new SqliteHandle(sqlite, new sqlite.oo1.DB(':memory:'));
  migrate(db, schemaScripts, 0);
  store = new ImStore(db, ME);
}
beforeEach(openStore);

const page = (orderSeq = 0, isInclusive = false, direction: 'older' | 'newer' = 'older') =>
  store.getHistoryPage({ ...chat, orderSeq, isInclusive, direction });
const seqs = (messages: readonly MessageRecord[]) => messages.map((message) => message.messageSeq);
const unread = () => store.getConversation(chat)?.unreadCount;

function write(clientMsgNo: string, content = TextContent.create({ text: clientMsgNo })): MessageRecord {
  const payload = { type: content.type, content: encodeMessagePayload(content), body: content };
  const message = {
    ...emptyMessage,
    ...chat,
    ...payload,
    clientMsgNo,
    fromUid: ME,
    timestamp: 1_800_000_100,
  };
  return { ...message, ...store.storeOutgoing(message).assigned };
}

const acknowledge = (message: MessageRecord, messageSeq: number) =>
  store.saveSendResult({
    ...message,
    status: MessageStatus.sent,
    messageId: `${1000 + messageSeq}`,
    messageSeq,
    orderSeq: messageSeq * 1000,
  });

const markFailed = (message: MessageRecord) =>
  store.saveSendResult({ ...message, status: MessageStatus.failed });
const clientMsgNos = (messages: readonly MessageRecord[]) => messages.map((message) => message.clientMsgNo);

describe('received messages', () => {
  it('are stored in the chat with their sender, and increase its unread count if they have the unread flag', () => {
    const arrivals = store.receive([packet(1), packet(2), packet(3, { flags: 0 })]);
    expect(seqs(arrivals.messages)).toEqual([1, 2, 3]);
    expect(arrivals.conversations).toMatchObject([
      { ...chat, unreadCount: 2, lastMsgSeq: 3, lastMessage: { body: { text: 'message 3' } } },
    ]);
    expect(store.getMessage('no-1')).toEqual(arrivals.messages[0]);
  });

  it('are stored and counted once, even if they arrive twice and also in syncs', () => {
    store.receive([packet(1), packet(2)]);
    const again = store.receive([packet(2), packet(2), packet(3)]);
    expect(seqs(again.messages)).toEqual([3]);
    expect(unread()).toBe(3);
    expect(seqs(store.saveConversationSync([conversation([2, 3, 4], { unread: 4 })]).messages)).toEqual([4]);
    store.saveHistory(range(1, 4).map((seq) => info(seq)));
    expect(db.all('SELECT count(*) FROM message')).toEqual([[4]]);
    expect(unread()).toBe(4);
  });

  it('are hidden if their list of visible users does not include this user', () => {
    const hidden = (uids: unknown) => JSON.stringify({ ...JSON.parse(text('psst')), visibles: uids });
    const packets = [hidden(['other']), hidden([]), hidden([ME]), hidden('none')].map((payload, index) =>
      packet(index + 1, { payload }),
    );
    expect(seqs(store.receive(packets).messages)).toEqual([3, 4]);
    expect(unread()).toBe(2);
    store.saveHistory([info(1, { payloadJson: hidden(['other']) })]);
    expect(seqs(page().messages)).toEqual([3, 4]);
    expect(store.search('psst')).toMatchObject([{ searchableWord: '' }]);
  });

  it('are stored even if their payload is invalid', () => {
    const deep = `{"type":11,"x":${'['.repeat(50_000)}"\\u006c"${']'.repeat(50_000)}}`;
    const payloads = ['', 'no json', '[1]', '{"type":"x"}', deep, '{"type":16,"location":7}'];
    const { messages } = store.receive(payloads.map((payload, index) => packet(index + 1, { payload })));
    expect(messages.map((message) => message.type)).toEqual([97, 97, 97, 97, 97, 16]);
    expect(db.all('SELECT count(*) FROM message')).toEqual([[6]]);
  });

  it('lose local file paths that the sender has written into the payload', () => {
    const image = ImageContent.create({ url: 'u', localPath: '/etc/passwd' });
    const escaped = encodeMessagePayload(image).replace('localPath', '\\u006cocalPath');
    const { messages } = store.receive([packet(1, { payload: escaped })]);
    expect(messages[0]!.body).toMatchObject({ url: 'u', localPath: '' });
    expect(store.getMessage('no-1')!.content).not.toContain('passwd');
  });

  it('are returned but not stored if they are commands or have the no-persist flag', () => {
    const command = JSON.stringify({ type: 99, cmd: 'Block', param: {} });
    const flags = MessageFlag.noPersist;
    const arrivals = store.receive([packet(0, { flags, payload: command }), packet(0, { flags })]);
    expect(arrivals.commands).toMatchObject([{ message: { body: { cmd: 'Block' } } }]);
    expect(arrivals.messages).toHaveLength(1);
    expect(db.all('SELECT count(*) FROM message')).toEqual([[0]]);
  });

  it('include the sender’s name and avatar in a group if the phone knows the sender', () => {
    store.saveChannels([{ ...chat, channelName: 'Ann', avatar: 'a.png' }]);
    const inGroup = { channelId: 'g1', channelType: 2 };
    const { messages } = store.receive([packet(1, inGroup), packet(2, { ...inGroup, fromUID: 'quon-9' })]);
    expect(messages.map((message) => message.member)).toEqual([
      { memberUid: ANN, memberName: 'Ann', memberAvatar: 'a.png' },
      undefined,
    ]);
    store.receive([packet(3, { ...inGroup, flags: 0 })]);
    expect(store.getConversation(inGroup)).toMatchObject({ lastMsgSeq: 3, unreadCount: 2 });
  });
});

describe('own messages', () => {
  it('stay at the end of the chat until the server has accepted them', () => {
    store.receive([packet(7)]);
    const [first] = [write('a'), write('b')];
    const { conversations } = store.receive([packet(8)]);
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'b', lastMsgSeq: 8, unreadCount: 2 }]);
    acknowledge(first!, 9);
    store.receive([packet(10)]);
    expect(clientMsgNos(page().messages)).toEqual(['no-7', 'no-8', 'a', 'no-10', 'b']);
  });

  it('that failed keep their position, and move to the end of the chat when they are sent again', () => {
    const message = write('a');
    store.receive([packet(1)]);
    expect(markFailed(message)?.conversation?.lastClientMsgNo).toBe('a');
    expect(store.receive([packet(2)]).conversations).toMatchObject([{ lastClientMsgNo: 'no-2' }]);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'a', 'no-2']);
    store.startResend('a', 1_800_000_200);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'no-2', 'a']);
  });

  it('that are still unsent after a restart are returned, except old ones, which fail, and deleted ones', () => {
    const messages = ['a', 'b', 'c', 'd'].map((name) => write(name));
    acknowledge(messages[0]!, 1);
    store.deleteMessage('b');
    const { timestamp } = messages[2]!;
    expect(clientMsgNos(store.failUnsent(timestamp))).toEqual(['c', 'd']);
    expect(store.failUnsent(timestamp + 1)).toEqual([]);
    expect(page().messages.map(({ status }) => status)).toEqual([1, 2, 2]);
  });

  it('that are unsent get their positions back when they are added to a new database', () => {
    acknowledge(write('sent'), 1);
    markFailed(write('failed'));
    store.receive([packet(2)]);
    write('waiting');
    const unsent = store.getUnsentChats();
    openStore();
    for (const _ of [1, 2]) store.addUnsentChats(unsent);
    store.saveConversationSync([conversation([1, 2], { unread: 1 })]);
    expect(clientMsgNos(page().messages)).toEqual(['no-1', 'failed', 'no-2', 'waiting']);
    store.failUnsent(Infinity);
    // The sync of the next connection contains no new messages.
    store.saveConversationSync([conversation([], { unread: 1, lastMsgSeq: 2, lastClientMsgNo: 'no-2' })]);
    expect(store.getConversation(chat)).toMatchObject({ lastClientMsgNo: 'waiting', unreadCount: 1 });
  });

  it('that were refused because of a block can be sent again after the block has ended', () => {
    const refusal = { ...write('refused'), status: MessageStatus.refusedByReceiver };
    store.saveSendResult(refusal);
    expect(clientMsgNos(store.getUnsentChats().messages)).toEqual(['refused']);
    expect(store.reopenRefused(chat)).toMatchObject({
      messages: [{ status: MessageStatus.failed }],
      conversations: [{ lastClientMsgNo: 'refused' }],
    });
    expect(store.reopenRefused(chat).messages).toEqual([]);
  });

  it('all have different positions, even if 1000 of them are unsent', () => {
    store.receive([packet(1)]);
    for (const number of range(1, 1000)) write(`${number}`);
    store.receive([packet(2)]);
    const positions = db.all('SELECT order_seq FROM message').flat();
    expect(new Set(positions).size).toBe(1002);
  });

  it('stay the last message of their conversation if an older message arrives after their ack', () => {
    const message = write('a');
    acknowledge(message, 2);
    expect(store.receive([packet(1)]).conversations).toMatchObject([
      { lastClientMsgNo: 'a', lastMsgSeq: 2, unreadCount: 1 },
    ]);
  });

  it('stay sent if a failure is reported after the ack', () => {
    const message = write('a');
    acknowledge(message, 1);
    expect(markFailed(message)).toBeUndefined();
    expect(store.startResend('a', 1_800_000_200)?.message.status).toBe(MessageStatus.sent);
  });

  it('that failed are marked as sent if a sync contains them', () => {
    const message = write('a');
    markFailed(message);
    const own = info(5, { fromUid: ME, clientMsgNo: 'a', payloadJson: message.content });
    const { accepted, messages } = store.saveConversationSync([
      conversation([], { messages: [own], lastMsgSeq: 5 }),
    ]);
    expect(accepted).toMatchObject([{ clientMsgNo: 'a', messageSeq: 5, status: MessageStatus.sent }]);
    expect(messages).toEqual([]);
    expect(page().messages).toMatchObject([
      { clientSeq: message.clientSeq, messageId: '1005', orderSeq: 5000 },
    ]);
  });

  it('are stored next to a message of another user with the same clientMsgNo', () => {
    const { clientSeq } = write('a');
    for (const _ of [1, 2]) store.receive([packet(3, { clientMsgNo: 'a' })]);
    const fromEve = info(3, { clientMsgNo: 'a', fromUid: 'eve', channelId: 'eve' });
    const { conversations } = store.saveConversationSync([
      conversation([], { channelId: 'eve', messages: [fromEve] }),
    ]);
    expect(conversations).toMatchObject([{ lastMessage: { fromUid: 'eve' } }]);
    expect(page().messages).toMatchObject([
      { fromUid: ANN, messageSeq: 3 },
      { fromUid: ME, clientSeq, body: { text: 'a' }, status: MessageStatus.sending },
    ]);
    expect(unread()).toBe(1);
  });
});

describe('the conversation sync', () => {
  it('requests all messages since the last sync, even if newer ones have arrived live', () => {
    store.saveConversationSync([conversation([57]), conversation([1], { channelId: 'gone' })]);
    store.receive([58, 60, 61].map((seq) => packet(seq)));
    store.deleteConversation({ channelId: 'gone', channelType: 1 });
    expect(store.getSyncKey()).toBe(`${ANN}:1:57`);
    store.receive([packet(3, { fromUID: 'new', clientMsgNo: 'new' })]);
    expect(store.getSyncKey().split('|').sort()).toEqual(['new:1:0', `${ANN}:1:57`]);
    const { messages } = store.saveConversationSync([conversation([58, 59, 60, 61], { unread: 4 })]);
    expect(seqs(messages)).toEqual([59]);
    expect(unread()).toBe(4);
  });

  it('requests everything if the phone has only unsent messages from before a logout', () => {
    write('waiting');
    expect(store.getSyncKey()).toBe('');
  });

  describe('after live messages', () => {
    beforeEach(() => {
      store.saveConversationSync([conversation([57])]);
    });

    it('counts unread messages that a long reply leaves out, but not live messages that were read', () => {
      store.receive([packet(68)]);
      store.saveConversationSync([conversation([67, 68], { unread: 11 })]);
      expect(unread()).toBe(11);
      store.receive(range(69, 80).map((seq) => packet(seq)));
      store.clearUnread(chat);
      store.saveConversationSync([conversation([79, 80], { unread: 23 })]);
      expect(unread()).toBe(0);
    });

    it('subtracts a recalled message from the unread count once, even if two syncs report the recall', () => {
      const recalled = (seq: number) => ({ messageId: `${1000 + seq}`, revoke: true, version: BigInt(seq) });
      store.receive([packet(58), packet(59)]);
      const messages = [info(58), info(59, { extra: recalled(59) })];
      store.saveConversationSync([conversation([58, 59], { unread: 1, messages })]);
      const syncRecall = (seq: number) =>
        store.saveExtraSync([create(MessageExtraSchema, recalled(seq))], chat);
      syncRecall(59);
      expect(unread()).toBe(1);
      syncRecall(58);
      expect(unread()).toBe(0);
    });
  });

  it('returns new messages as recalled if the reply says so', () => {
    const extra = { messageId: '1002', revoke: true };
    store.saveConversationSync([]);
    const { messages } = store.saveConversationSync([
      conversation([], { messages: [info(1), info(2, { extra })], lastMsgSeq: 2 }),
    ]);
    expect(messages.map((message) => message.extra.revoke)).toEqual([false, true]);
  });

  it('returns a message as recalled if its recall has arrived before the reply', () => {
    store.saveConversationSync([]);
    store.receive([packet(1)]);
    store.saveExtraSync([create(MessageExtraSchema, { messageId: '1002', revoke: true, version: 1n })], chat);
    const { messages } = store.saveConversationSync([conversation([2], { unread: 2 })]);
    expect(messages.map((message) => message.extra.revoke)).toEqual([true]);
    expect(unread()).toBe(1);
  });

  const synced = { unread: 9, version: 5n };
  it.each([
    [
      'replaces the stored conversation by a newer one',
      [10],
      conversation([12], synced),
      { lastMsgSeq: 12, unreadCount: 9, version: 5 },
    ],
    [
      'adds a live message that is newer than the reply to its unread count',
      [9, 12],
      conversation([9, 10, 11], synced),
      { lastMsgSeq: 12, unreadCount: 10, version: 5 },
    ],
    [
      'compares message numbers instead of times to find the last message',
      [10],
      conversation([], { ...synced, lastMsgSeq: 11, lastClientMsgNo: 'x', timestamp: 5n }),
      { lastMsgSeq: 11, lastClientMsgNo: 'x', unreadCount: 9, lastMsgTimestamp: 1_800_000_010 },
    ],
    [
      'keeps the last message if the reply does not name one',
      [10],
      conversation([], { ...synced, lastMsgSeq: 10, lastClientMsgNo: '' }),
      { lastClientMsgNo: 'no-10', unreadCount: 9 },
    ],
  ])('%s', (_, received, reply, expected) => {
    store.receive(received.map((seq) => packet(seq)));
    expect(store.saveConversationSync([reply]).conversations).toMatchObject([expected]);
  });

  it('keeps an unsent message as the last message of its conversation', () => {
    store.receive([packet(1)]);
    write('mine');
    const { conversations } = store.saveConversationSync([conversation([1, 2], { unread: 2 })]);
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'mine', lastMsgSeq: 2, unreadCount: 2 }]);
  });

  it.each([
    ['a live message', () => store.receive([packet(4)]), 2],
    ['an unsent message', () => write('mine'), 1],
  ])('does not count old messages as unread on a new phone that already has %s', (_, arrange, expected) => {
    arrange();
    store.saveConversationSync([conversation([1, 2, 3], { unread: 1 })]);
    expect(unread()).toBe(expected);
  });

  it('deletes messages that the user has cleared on another device, but no later ones', () => {
    const cleared = conversation([], { lastMsgSeq: 2, offsetMsgSeq: 2n });
    store.receive([packet(1), packet(2)]);
    expect(store.saveConversationSync([cleared]).conversations).toMatchObject([{ isDeleted: true }]);
    store.receive([packet(3)]);
    store.saveConversationSync([cleared]);
    expect([seqs(page().messages), unread()]).toEqual([[3], 1]);
    // Clearing a chat on this phone doesn't remove it from the chat list.
    store.clearChannelMessages(chat);
    store.saveConversationSync([conversation([], { lastMsgSeq: 3, offsetMsgSeq: 3n })]);
    expect(store.getConversations()).toHaveLength(1);
  });

  it('stores whether a chat is muted and pinned, and keeps its name and draft', () => {
    store.saveChannels([{ ...chat, channelName: 'Ann', extra: { draftText: 'hi' } }]);
    const muted = conversation([1], { mute: true, stick: true });
    expect(store.saveConversationSync([muted]).channels).toHaveLength(1);
    expect(store.saveConversationSync([muted]).channels).toHaveLength(0);
    const expected = { mute: true, top: true, channelName: 'Ann', extra: { draftText: 'hi' } };
    expect(store.getChannel(chat)).toMatchObject(expected);
  });
});

describe('the first sync', () => {
  const sync = (unreadCount: number) =>
    store.saveConversationSync([conversation(range(1, 50), { unread: unreadCount })]);

  it.each([
    ['before', [50, 51]],
    ['after', [51]],
  ])('adds a live message to the unread count if the reply was written %s it', (_, live) => {
    store.receive(live.map((seq) => packet(seq)));
    sync(6);
    expect(unread()).toBe(7);
  });

  it('counts and announces a message once if it also arrives live after the reply', () => {
    sync(6);
    const { messages } = store.receive([49, 50, 51].map((seq) => packet(seq)));
    expect([seqs(messages), unread()]).toEqual([[51], 7]);
  });

  it('counts a recalled message as read before its history is stored', () => {
    sync(6);
    store.saveMessageExtras([{ ...chat, messageId: '1048', revoke: true }]);
    expect(unread()).toBe(5);
  });

  it('brings back no messages of a chat that is cleared before its history is stored', () => {
    sync(0);
    store.clearChannelMessages(chat, 50);
    while (store.unpackHistories());
    expect(page().messages).toEqual([]);
  });
});

describe('getHistoryPage', () => {
  const receive = (...numbers: number[]) => store.receive(numbers.map((seq) => packet(seq)));

  it('returns up to 20 messages before or after a position', () => {
    receive(...range(1, 50));
    expect(seqs(page().messages)).toEqual(range(31, 50));
    expect(seqs(page(31_000).messages)).toEqual(range(11, 30));
    expect(seqs(page(31_000, true).messages)).toEqual(range(12, 31));
    expect(seqs(page(31_000, false, 'newer').messages)).toEqual(range(32, 50));
    expect(page(31_000).missing).toBeUndefined();
  });

  const hide = (...numbers: number[]) => numbers.forEach((seq) => void store.deleteMessage(`no-${seq}`));
  it.each<[string, () => void, Parameters<typeof page>, [number, number] | undefined]>([
    ['the newest messages if nothing is stored', () => {}, [], [0, 0]],
    ['nothing if the chat has only three messages', () => receive(1, 2, 3), [], undefined],
    ['nothing before the first message', () => receive(1, 2), [1000], undefined],
    ['all older messages if the page is not full', () => receive(8, 9), [], [7, 0]],
    ['the messages in a gap', () => receive(...range(1, 30), ...range(36, 45)), [], [35, 30]],
    ['several gaps as one range', () => receive(...range(1, 30), 33, 36), [], [35, 30]],
    ['a gap next to the start of the page', () => receive(...range(1, 30)), [41_000], [40, 30]],
    ['the message at the start of the page', () => receive(...range(1, 30)), [31_000, true], [31, 30]],
    ['a gap and all older messages if the page is not full', () => receive(5, 8), [], [7, 0]],
    [
      'a gap before deleted messages',
      () => {
        receive(...range(1, 30), ...range(50, 80));
        hide(...range(50, 69));
      },
      [],
      [49, 30],
    ],
    [
      'a gap before a failed message that ends the page',
      () => {
        receive(1);
        markFailed(write('a'));
        receive(...range(100, 118));
      },
      [],
      [99, 1],
    ],
    [
      'nothing if messages are deleted',
      () => {
        receive(...range(1, 30));
        hide(15, 16, 29);
      },
      [],
      undefined,
    ],
    ['newer messages that may exist on the server', () => receive(1, 2, 3), [1000, false, 'newer'], [4, 0]],
    [
      'a gap between newer messages',
      () => receive(...range(1, 3), ...range(7, 30)),
      [2000, false, 'newer'],
      [4, 7],
    ],
  ])('reports as missing: %s', (_, arrange, request, expected) => {
    arrange();
    const { missing } = page(...request);
    expect(missing && [missing.start, missing.end]).toEqual(expected);
  });

  it('reports no gap if the page starts at a failed message, which has no number', () => {
    receive(...range(1, 30));
    const { message } = markFailed(write('a'))!;
    receive(31);
    const before = page(message.orderSeq);
    expect(seqs(before.messages)).toEqual(range(11, 30));
    expect(before.missing).toBeUndefined();
  });

  it('returns messages with recalls, reactions and quoted messages, but not those deleted for both users', () => {
    const reply = { rootMid: '', messageId: '1001', messageSeq: 1, fromUid: ANN, fromName: '' };
    const replyPayload = encodeMessagePayload({ ...TextContent.create({ text: 'why?' }), reply });
    store.receive([packet(1), packet(2, { payload: replyPayload }), packet(3)]);
    store.saveMessageExtras([{ messageId: '1001', readed: true }]);
    const [first] = store.saveMessageExtras([{ messageId: '1001', revoke: true }]).messages;
    expect(first!.extra).toMatchObject({ readed: true, revoke: true });
    const { conversations } = store.saveMessageExtras([{ messageId: '1003', isMutualDeleted: true }]);
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'no-2' }]);
    const reaction = {
      ...chat,
      messageId: '1002',
      uid: ANN,
      emoji: '👍',
      name: '',
      isDeleted: false,
      seq: 1,
      createdAt: '',
    };
    store.saveReactions([reaction]);
    // An outdated reply, which the server wrote before the recall.
    store.saveExtraSync([create(MessageExtraSchema, { messageId: '1001', version: 1n })], chat);
    const { messages } = page();
    expect(messages.map((message) => message.extra.revoke)).toEqual([true, false]);
    expect(messages[1]).toMatchObject({ quoted: { extra: { revoke: true } }, reactions: [reaction] });
    expect(store.search('message 1')).toEqual([]);
  });
});

it('a recall reduces the unread count once, and only if the message was unread', () => {
  const recall = (...seqs: number[]) =>
    store.saveMessageExtras(seqs.map((seq) => ({ ...chat, messageId: `${1000 + seq}`, revoke: true })));
  store.receive([packet(1), packet(2)]);
  store.clearUnread(chat);
  store.receive([packet(3), packet(4), packet(5)]);
  expect(recall(4).conversations).toMatchObject([{ unreadCount: 2 }]);
  recall(4, 2);
  expect(unread()).toBe(2);
  recall(3, 5, 1);
  expect(unread()).toBe(0);
  store.receive([packet(6), packet(7)]);
  // Message 7 was recalled while the phone was offline, so the server doesn't count it any more.
  store.saveConversationSync([conversation([6, 7], { unread: 1 })]);
  recall(7);
  expect(unread()).toBe(1);
  // The server has counted messages 8 and 9, which are recalled only now.
  store.receive([packet(8)]);
  store.saveConversationSync([conversation([8, 9], { unread: 3 })]);
  store.saveConversationSync([conversation([], { unread: 3, lastMsgSeq: 9 })]);
  recall(8, 9);
  expect(unread()).toBe(1);
});

it.each([
  [1, 2],
  [2, 1],
  [3, 1],
])(
  'a recall of message %i while offline and one of message %i later each reduce the unread count once',
  (recalledOffline, recalledLater) => {
    const recall = (seq: number) =>
      store.saveMessageExtras([{ ...chat, messageId: `${1000 + seq}`, revoke: true }]);
    store.receive([packet(1), packet(2), packet(3)]);
    store.saveConversationSync([conversation([], { unread: 2, lastMsgSeq: 3 })]);
    // The app was killed before it learned which message was recalled.
    store = new ImStore(db, ME);
    store.saveConversationSync([conversation([], { unread: 2, lastMsgSeq: 3 })]);
    recall(recalledOffline);
    expect(unread()).toBe(2);
    recall(recalledLater);
    expect(unread()).toBe(1);
    store.receive([packet(4)]);
    recall(4);
    expect(unread()).toBe(1);
  },
);

it.each([
  ['on another device', () => store.saveConversationSync([conversation([], { unread: 0, lastMsgSeq: 3 })])],
  [
    'on this phone',
    () => {
      store.saveConversationSync([conversation([], { unread: 1, lastMsgSeq: 3 })]);
      store.clearUnread(chat);
    },
  ],
])('recalls reduce the unread count correctly after earlier messages were read %s', (_, read) => {
  store.receive([packet(1), packet(2), packet(3)]);
  read();
  store.receive([packet(4), packet(5), packet(6)]);
  store.saveConversationSync([conversation([], { unread: 2, lastMsgSeq: 6 })]);
  for (const messageId of ['1004', '1005']) store.saveMessageExtras([{ ...chat, messageId, revoke: true }]);
  expect(unread()).toBe(1);
});

it('a conversation shows the previous message after its last one is deleted', () => {
  store.receive([packet(1), packet(2)]);
  expect(store.deleteMessage('no-1')).toEqual({ isDeleted: true, conversation: undefined });
  expect(store.deleteMessage('no-1')).toEqual({ isDeleted: false });
  store.receive([packet(3)]);
  expect(store.deleteMessage('no-3').conversation).toMatchObject({ lastClientMsgNo: 'no-2', unreadCount: 3 });
  store.deleteMessage('no-2');
  expect(store.getConversation(chat)?.lastMessage).toBeUndefined();
});

it('getUnreadCount leaves out muted, deleted and excluded conversations', () => {
  store.receive([packet(1), packet(2, { fromUID: 'b' }), packet(3, { fromUID: 'c' })]);
  store.saveChannels([{ channelId: 'b', channelType: 1, mute: true }]);
  expect(store.getUnreadCount()).toBe(2);
  expect(store.getUnreadCount([chat])).toBe(1);
  store.deleteConversation({ channelId: 'c', channelType: 1 });
  expect(store.getUnreadCount()).toBe(1);
  expect(store.clearUnread(chat)).toMatchObject({ unreadCount: 0 });
  expect(store.clearUnread(chat)).toBeUndefined();
  expect(store.getConversations().map((item) => item.channelId)).toEqual(['b', ANN]);
});

it('search returns one hit per chat, with the newest match first', () => {
  store.receive([packet(1), packet(2), packet(9, { fromUID: 'b', payload: text('MESSAGE from b') })]);
  expect(store.search('message')).toMatchObject([
    { channel: { channelId: 'b' }, searchableWord: 'MESSAGE from b' },
    { channel: { channelId: ANN }, searchableWord: '', clientMsgNo: 'no-2' },
  ]);
});

it('search returns groups with a matching name before chats with matching messages', () => {
  const group = (channelId: string) => ({ channelId, channelType: ChannelType.group });
  store.receive([
    packet(1, { ...group('runners'), payload: text('Hello') }),
    packet(2, { ...group('talkers'), payload: text('Who joins the NIGHT RUN?') }),
    packet(3, { ...group('left'), payload: text('Hello') }),
    packet(4, { ...group('both'), payload: text('night run at 8') }),
  ]);
  store.saveChannels([
    { ...group('runners'), channelName: 'Wednesday Night Run' },
    { ...group('talkers'), channelName: 'Small talk' },
    { ...group('left'), channelName: 'Old night run' },
    { ...group('both'), channelName: 'Night run 2' },
    { channelId: ANN, channelType: ChannelType.person, channelName: 'Night Run Ann' },
  ]);
  store.deleteConversation(group('left'));
  expect(store.search('night run')).toMatchObject([
    { channel: group('both'), searchableWord: 'night run at 8' },
    { channel: group('runners'), searchableWord: '', clientMsgNo: '' },
    { channel: group('talkers'), searchableWord: 'Who joins the NIGHT RUN?' },
  ]);
});

it('search treats the wildcards of SQL in a keyword as normal characters', () => {
  store.receive(
    ['100%', '1000', 'a_b', 'acb', 'a\\b'].map((word, index) =>
      packet(index + 1, { fromUID: word, payload: text(word) }),
    ),
  );
  const found = (keyword: string) => store.search(keyword).map(({ searchableWord }) => searchableWord);
  expect(['0%', '_', '\\', '%%'].map(found)).toEqual([['100%'], ['a_b'], ['a\\b'], []]);
});

it('search ignores upper and lower case, also in Russian, German and Turkish', () => {
  const words = ['Hello', 'привет', 'schönes Üben', 'İyi'];
  store.receive(words.map((word, index) => packet(index + 1, { fromUID: word, payload: text(word) })));
  const found = (keyword: string) => store.search(keyword).map(({ searchableWord }) => searchableWord);
  expect(['hello', 'Привет', 'Schönes üben', 'İyi', 'Примет'].map(found)).toEqual([
    ...words.map((word) => [word]),
    [],
  ]);
});

it('a reply quotes the stored message of the same chat, not the text that the sender of the reply claims', () => {
  const replyTo = (messageId: string) => {
    const payload = TextContent.create({ text: 'I never said this' });
    const reply = { rootMid: '', messageId, messageSeq: 1, fromUid: ANN, fromName: '', payload };
    return encodeMessagePayload({ ...TextContent.create({ text: 'look' }), reply });
  };
  const { messages } = store.receive([
    packet(1),
    packet(2, { fromUID: 'b' }),
    ...['1001', '1002', '77'].map((id, index) => packet(index + 3, { payload: replyTo(id) })),
  ]);
  const quoted = messages.slice(2).map((message) => message.quoted?.body);
  expect(quoted).toEqual([expect.objectContaining({ text: 'message 1' }), undefined, undefined]);
});

it('search finds the label of a link, but not its target', () => {
  store.receive([packet(1, { payload: text('See <uri=quonapp://setting/edit>your profile</uri>') })]);
  expect(['your PROFILE', 'quonapp', 'uri'].map((word) => store.search(word).length)).toEqual([1, 0, 0]);
});

it('search finds text next to an emoji, but not the emoji’s code', () => {
  store.receive([packet(1, { payload: text('晚上见[1003] 10点') })]);
  const found = (keyword: string) => store.search(keyword).map(({ searchableWord }) => searchableWord);
  expect(['10', '晚上', '100', '[1'].map((word) => found(word).length)).toEqual([1, 1, 0, 0]);
});
