import { create } from '@bufbuild/protobuf';
import { beforeEach, describe, expect, it } from 'vitest';
import { MessageExtraSchema } from '@/api/schema/gen/im/v1/im_pb';
import { ANN, conversation, info, packet, range } from './testRecords';
import { chat, openStore, page, reopenStore, seqs, store, unread, write } from './testStore';

beforeEach(openStore);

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

  describe('after messages have arrived live', () => {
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
    reopenStore();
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
