/*
 * Checks how sync replies, live messages, recalls and clearing together change the sync key, the
 * stored messages and the unread count. An outer hook opens a store before each test, and the
 * helpers work on that same `store`, so the order of the steps within a test matters. Many cases
 * let the phone's own count and the server's count disagree, and expect that no message is counted
 * twice or forgotten. The message with the number n has the id `id-n` and the client number
 * `message-n`.
 */
import { create } from '@bufbuild/protobuf';
import { beforeEach, describe, expect, it } from 'vitest';
import { type ConversationInfo, MessageExtraSchema } from '@/api/schema/gen/im/v1/im_pb';
import type { ConversationItem } from './records';
import { ANN, conversation, liveMessage, range, syncedMessage } from './testRecords';
import {
  chat,
  markFailed,
  openStore,
  page,
  receiveFromAnn,
  reopenStore,
  seqs,
  store,
  unread,
  write,
} from './testStore';

beforeEach(openStore);

describe('the conversation sync', () => {
  describe('after an earlier sync', () => {
    beforeEach(() => {
      store.saveConversationSync([conversation([57])]);
    });

    it('requests all changes since that sync, because some live messages may be missing', () => {
      // Number 59 is missing between the two live messages. If the key named 60, the server
      // wouldn't send 59 any more.
      receiveFromAnn(58, 60);
      // The key names the last synced message of the chat. The server replies with all later ones.
      expect(store.getSyncKey()).toBe(`${ANN}:1:57`);
    });

    it('doesn’t request changes to a conversation that the user has deleted', () => {
      store.deleteConversation(chat);
      // The first sync is done here, so the key is empty for another reason: `group_concat` finds
      // no conversation that isn't deleted and gives null.
      expect(store.getSyncKey()).toBe('');
    });

    it('also requests the messages of a chat that has started since then', () => {
      store.receive([liveMessage(3, { fromUID: 'new' })]);
      // The live message 3 leaves no row in `synced`, so the new chat gets 0 instead of 3. The
      // parts are sorted because `group_concat` promises no order here.
      expect(store.getSyncKey().split('|').sort()).toEqual(['new:1:0', `${ANN}:1:57`]);
    });
  });

  it('requests all conversations on a new phone, even if the user has already written a message', () => {
    write('waiting');
    // Whether the first sync is done depends on the table `synced` alone, so a message written on
    // the phone doesn't change the key.
    expect(store.getSyncKey()).toBe('');
  });

  describe('after new messages have arrived', () => {
    beforeEach(() => {
      store.saveConversationSync([conversation([57])]);
    });

    it('returns only messages that the phone doesn’t have yet', () => {
      receiveFromAnn(58, 60);
      const { messages } = store.saveConversationSync([conversation([58, 59, 60], { unread: 3 })]);
      expect(seqs(messages)).toEqual([59]);
      // The server's 3 already includes the live messages 58 and 60, so the result is 3 and not 5.
      expect(unread()).toBe(3);
    });

    it('uses the server’s unread count of 11, even if the response contains only 2 messages', () => {
      receiveFromAnn(68);
      // The numbers 58 to 68 are 11 messages, but the phone holds only 67 and 68 of them. Counting
      // stored rows would therefore give too few.
      store.saveConversationSync([conversation([67, 68], { unread: 11 })]);
      expect(unread()).toBe(11);
    });

    it('keeps a chat marked as read if the user read the chat while offline', () => {
      receiveFromAnn(...range(58, 70));
      store.clearUnread(chat);
      // The 13 messages from 58 to 70 are all on the phone and read. The server's 13 only shows
      // that it doesn't know this yet.
      store.saveConversationSync([conversation([69, 70], { unread: 13 })]);
      expect(unread()).toBe(0);
    });

    it('lowers the unread count only once for each recalled message', () => {
      const recalled = (seq: number) => ({ messageId: `id-${seq}`, revoke: true, version: BigInt(seq) });
      receiveFromAnn(58, 59);
      const messages = [syncedMessage(58), syncedMessage(59, { extra: recalled(59) })];
      store.saveConversationSync([conversation([58, 59], { unread: 1, messages })]);
      const syncRecall = (seq: number) =>
        store.saveExtraSync([create(MessageExtraSchema, recalled(seq))], chat);
      // The reply above already delivered this recall, and its count of 1 leaves out 59. The
      // recall of 58 is new and takes the count to 0, although its version is lower than that of
      // 59.
      syncRecall(59);
      expect(unread()).toBe(1);
      syncRecall(58);
      expect(unread()).toBe(0);
    });
  });

  it('marks a new message as recalled if the sender recalled it before the sync', () => {
    const extra = { messageId: 'id-2', revoke: true };
    // An empty sync goes first, so that the reply under test isn't the first one of this store.
    store.saveConversationSync([]);
    const { messages } = store.saveConversationSync([
      conversation([], { messages: [syncedMessage(1), syncedMessage(2, { extra })], lastMsgSeq: 2 }),
    ]);
    expect(messages.map((message) => message.extra.revoke)).toEqual([false, true]);
  });

  it('marks a message as recalled if the recall arrives before the message', () => {
    store.saveConversationSync([]);
    receiveFromAnn(1);
    store.saveExtraSync([create(MessageExtraSchema, { messageId: 'id-2', revoke: true, version: 1n })], chat);
    const { messages } = store.saveConversationSync([conversation([2], { unread: 2 })]);
    expect(messages.map((message) => message.extra.revoke)).toEqual([true]);
    // The server's count of 2 still includes the recalled message. The recall stored earlier takes
    // one off, which leaves 1.
    expect(unread()).toBe(1);
  });

  interface MergeCase {
    /** The messages that the phone has received live before the sync. */
    received: number[];
    reply: ConversationInfo;
    expected: Partial<ConversationItem>;
  }
  // The cases follow the branches of `mergeConversation`. In the second one, the reply ends at 11
  // but the phone has 12, so the reply is outdated and message 12 is added to its count: 9 + 1 =
  // 10. In the third one, 11 is higher than 10, so the reply supplies the last message despite its
  // time of 5, while the later stored time is kept. In the fourth one, both numbers are 10, so the
  // stored client number fills in for the empty one.
  it.each<[string, MergeCase]>([
    [
      'replaces a stored conversation with the server’s newer version',
      {
        received: [10],
        reply: conversation([12], { unread: 9, version: 5n }),
        expected: { lastMsgSeq: 12, unreadCount: 9, version: 5 },
      },
    ],
    [
      'adds messages that are newer than the server’s response to the unread count',
      {
        received: [9, 12],
        reply: conversation([9, 10, 11], { unread: 9, version: 5n }),
        expected: { lastMsgSeq: 12, unreadCount: 10, version: 5 },
      },
    ],
    [
      'finds the last message by its number, not by its time',
      {
        received: [10],
        reply: conversation([], { unread: 9, lastMsgSeq: 11, lastClientMsgNo: 'message-11', timestamp: 5n }),
        expected: {
          lastMsgSeq: 11,
          lastClientMsgNo: 'message-11',
          unreadCount: 9,
          lastMsgTimestamp: liveMessage(10).messageTime,
        },
      },
    ],
    [
      'keeps the last message if the server’s response doesn’t name the last message',
      {
        received: [10],
        reply: conversation([], { unread: 9, lastMsgSeq: 10, lastClientMsgNo: '' }),
        expected: { lastClientMsgNo: 'message-10', unreadCount: 9 },
      },
    ],
  ])('%s', (_, { received, reply, expected }) => {
    receiveFromAnn(...received);
    // `toMatchObject` ignores fields that aren't listed, but the array must have exactly one
    // conversation.
    expect(store.saveConversationSync([reply]).conversations).toMatchObject([expected]);
  });

  it('keeps showing an unsent message as the last message of the conversation', () => {
    receiveFromAnn(1);
    write('mine');
    const { conversations } = store.saveConversationSync([conversation([1, 2], { unread: 2 })]);
    // The unsent message has the number 0, so `isOlder` compares the times, and prefers the unsent
    // message if they are equal. `Math.max` still raises `lastMsgSeq` to 2.
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'mine', lastMsgSeq: 2, unreadCount: 2 }]);
  });

  // The server says that one of the messages 1 to 3 is unread. The live message 4 adds one, which
  // gives 2. The user's own message adds nothing, so the count stays 1.
  it.each([
    ['a newly received message', () => receiveFromAnn(4), 2],
    ['an unsent message', () => write('mine'), 1],
  ])('doesn’t count old messages as unread on a new phone that already has %s', (_, arrange, expected) => {
    arrange();
    store.saveConversationSync([conversation([1, 2, 3], { unread: 1 })]);
    expect(unread()).toBe(expected);
  });

  describe('after a chat was cleared on another device', () => {
    // An `offsetMsgSeq` equal to `lastMsgSeq` means that every message up to that number was
    // cleared.
    const clearing = (newestSeq: number) =>
      conversation([], { lastMsgSeq: newestSeq, offsetMsgSeq: BigInt(newestSeq) });

    it('deletes the chat', () => {
      receiveFromAnn(1, 2);
      expect(store.saveConversationSync([clearing(2)]).conversations).toMatchObject([{ isDeleted: true }]);
      expect(page().messages).toEqual([]);
    });

    it('keeps messages that arrived after the chat was cleared', () => {
      receiveFromAnn(1, 2, 3);
      store.saveConversationSync([clearing(2)]);
      expect(seqs(page().messages)).toEqual([3]);
    });

    it('keeps messages unread that arrived after the chat was cleared', () => {
      receiveFromAnn(1, 2);
      store.saveConversationSync([clearing(2)]);
      receiveFromAnn(3);
      // The same clearing arrives again, now older than message 3. It must neither delete the chat
      // nor reset the count.
      store.saveConversationSync([clearing(2)]);
      expect(unread()).toBe(1);
    });

    it('doesn’t count the cleared messages as unread if the chat still has an unsent message', () => {
      receiveFromAnn(1, 2);
      write('mine');
      store.saveConversationSync([clearing(2)]);
      expect(unread()).toBe(0);
    });

    it('shows an unsent message in the chat list if all later messages were cleared', () => {
      markFailed(write('mine'));
      receiveFromAnn(1, 2);
      const { conversations } = store.saveConversationSync([clearing(2)]);
      expect(conversations).toMatchObject([{ lastMessage: { clientMsgNo: 'mine' } }]);
    });

    it('keeps an already empty chat in the chat list', () => {
      receiveFromAnn(1);
      store.clearChannelMessages(chat);
      // Here the clearing removes nothing, because the user has already emptied the chat on this
      // phone. Unlike in the first test of this group, the chat must stay.
      store.saveConversationSync([clearing(1)]);
      expect(store.getConversations()).toHaveLength(1);
    });
  });

  it('shows the newest message in the chat list, even if an earlier unsent message has a later time', () => {
    markFailed(write('mine'));
    store.saveConversationSync([conversation([1, 2])]);
    // The open chat and the chat list must agree on which message is last.
    expect(page().messages.at(-1)?.clientMsgNo).toBe('message-2');
    expect(store.getConversation(chat)?.lastMessage?.clientMsgNo).toBe('message-2');
  });

  it('stores whether a chat is muted and pinned, without changing its name and draft', () => {
    store.saveChannels([{ ...chat, channelName: 'Ann', extra: { draftText: 'hi' } }]);
    store.saveConversationSync([conversation([1], { mute: true, stick: true })]);
    // The reply's `stick` is stored as `top`. The name and draft survive only if the sync changes
    // single columns instead of replacing the channel.
    const expected = { mute: true, top: true, channelName: 'Ann', extra: { draftText: 'hi' } };
    expect(store.getChannel(chat)).toMatchObject(expected);
  });

  it('returns a chat’s settings to the app only if the settings have changed', () => {
    const muted = conversation([1], { mute: true });
    expect(store.saveConversationSync([muted]).channels).toMatchObject([chat]);
    expect(store.saveConversationSync([muted]).channels).toEqual([]);
  });
});

it('a reply to a sync is rejected if an empty database has replaced the old one since the request', () => {
  store.saveConversationSync([conversation([1, 2])]);
  const syncKey = store.getSyncKey();
  // The new database has an empty key, which no longer matches the key of the request. Saving the
  // reply would mark message 2 as synced, and the messages 1 and 2 would never be requested again.
  openStore();
  expect(() => store.saveConversationSync([conversation([], { lastMsgSeq: 2 })], syncKey)).toThrow(
    'replaced',
  );
  expect(store.getSyncKey()).toBe('');
});

describe('the first sync', () => {
  const sync = (unreadCount: number) =>
    store.saveConversationSync([conversation(range(1, 50), { unread: unreadCount })]);

  // The server's 6 unread messages are 45 to 50. Message 50 is already among them, so only 51 is
  // added in both cases: 6 + 1 = 7.
  it.each([
    ['two messages arrive', [50, 51]],
    ['one message arrives', [51]],
  ])('counts each unread message once if %s before the server’s response', (_, live) => {
    receiveFromAnn(...live);
    sync(6);
    expect(unread()).toBe(7);
  });

  it('doesn’t count synced messages again if they arrive a second time', () => {
    sync(6);
    const { messages } = receiveFromAnn(49, 50, 51);
    expect([seqs(messages), unread()]).toEqual([[51], 7]);
  });

  it('doesn’t count a recalled message as unread', () => {
    sync(6);
    store.saveMessageExtras([{ ...chat, messageId: 'id-48', revoke: true }]);
    expect(unread()).toBe(5);
  });

  it('doesn’t bring back the messages of a chat that the user clears during the sync', () => {
    sync(0);
    store.clearChannelMessages(chat, 50);
    // The loop runs until no history is left to unpack. Without it, the page could be empty just
    // because the messages haven't been unpacked yet.
    while (store.unpackHistories());
    expect(page().messages).toEqual([]);
  });
});

describe('when messages are recalled, the unread count', () => {
  const recall = (...seqs: number[]) =>
    store.saveMessageExtras(seqs.map((seq) => ({ ...chat, messageId: `id-${seq}`, revoke: true })));

  it('decreases only once, even if the server reports the recall twice', () => {
    receiveFromAnn(1, 2, 3);
    expect(recall(2).conversations).toMatchObject([{ unreadCount: 2 }]);
    recall(2);
    expect(unread()).toBe(2);
  });

  it('stays the same if the recalled message had already been read', () => {
    receiveFromAnn(1);
    store.clearUnread(chat);
    receiveFromAnn(2);
    recall(1);
    expect(unread()).toBe(1);
  });

  it('decreases by one for each recalled message that was unread', () => {
    receiveFromAnn(1);
    store.clearUnread(chat);
    receiveFromAnn(2, 3);
    // Only 2 and 3 were unread, so the third recall must not take the count below 0.
    recall(3, 2, 1);
    expect(unread()).toBe(0);
  });

  it('decreases only by one if a message that was already read is recalled at the same time', () => {
    receiveFromAnn(1);
    store.clearUnread(chat);
    receiveFromAnn(2, 3);
    // Both recalls arrive in one call, so each message must be checked on its own: 1 was read, 3
    // was not, and 2 - 1 = 1.
    recall(1, 3);
    expect(unread()).toBe(1);
  });

  it('excludes a recalled message if the user has read only earlier messages', () => {
    receiveFromAnn(1, 2, 3);
    recall(3);
    const firstRow = 1;
    // Row 1 is message 1, the first one stored in the new database. Of the later messages, 3 is
    // recalled, so only 2 counts.
    store.clearUnread(chat, firstRow);
    expect(unread()).toBe(1);
  });

  it('stays the same if the server’s last count already excluded the recalled message', () => {
    receiveFromAnn(1, 2);
    store.saveConversationSync([conversation([1, 2], { unread: 1 })]);
    // The phone had counted 2 and the server says 1, so the server already knew of one recall.
    // This recall explains the difference and takes nothing off.
    recall(2);
    expect(unread()).toBe(1);
  });

  it('decreases if the server’s last count still included the recalled messages', () => {
    receiveFromAnn(1, 2);
    store.saveConversationSync([conversation([2, 3], { unread: 3 })]);
    // The server repeats its 3 for the messages 1 to 3, so no recall is included yet, and both
    // recalls below must count: 3 - 2 = 1.
    store.saveConversationSync([conversation([], { unread: 3, lastMsgSeq: 3 })]);
    recall(2, 3);
    expect(unread()).toBe(1);
  });

  const withoutNews = (unreadCount: number, lastMsgSeq: number) =>
    conversation([], { unread: unreadCount, lastMsgSeq });

  it.each([
    { first: 1, second: 2 },
    { first: 2, second: 1 },
    { first: 3, second: 1 },
  ])(
    'decreases only once per recall, even if the server’s count arrives first (messages $first and $second)',
    ({ first, second }) => {
      receiveFromAnn(1, 2, 3);
      store.saveConversationSync([withoutNews(2, 3)]);
      // The app was killed before it learned which message was recalled.
      reopenStore();
      // The phone has 3 messages and the server counts 2, so one recall is still unexplained. That
      // difference must survive both the restart and a repeated reply. The first recall then uses
      // it up and leaves 2, and the second one lowers the count to 1.
      store.saveConversationSync([withoutNews(2, 3)]);
      recall(first);
      expect(unread()).toBe(2);
      recall(second);
      expect(unread()).toBe(1);
    },
  );

  it('also decreases for a new message if the phone has missed an earlier recall', () => {
    receiveFromAnn(1, 2);
    store.saveConversationSync([withoutNews(1, 2)]);
    receiveFromAnn(3);
    // The unexplained recall concerns message 1 or 2, because the server's count was taken before
    // 3 arrived. The recall of 3 therefore lowers the count from 2 to 1.
    recall(3);
    expect(unread()).toBe(1);
  });

  it.each([
    ['on another device', () => store.saveConversationSync([withoutNews(0, 3)])],
    [
      'on this phone',
      () => {
        // A count of 1 for three messages leaves two recalls unexplained. Reading the chat must
        // discard them, or they would swallow the later recalls of 4 and 5.
        store.saveConversationSync([withoutNews(1, 3)]);
        store.clearUnread(chat);
      },
    ],
  ])('decreases only once per recalled message if earlier messages were read %s', (_, read) => {
    receiveFromAnn(1, 2, 3);
    read();
    receiveFromAnn(4, 5, 6);
    // The server counts 2 of the messages 4 to 6, so one recall is already included. The recall of
    // 4 explains it, and only the recall of 5 lowers the count to 1.
    store.saveConversationSync([withoutNews(2, 6)]);
    recall(4);
    recall(5);
    expect(unread()).toBe(1);
  });
});
