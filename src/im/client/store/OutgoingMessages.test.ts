/*
 * Runs scenarios on outgoing messages against a freshly opened store and checks their order in the
 * chat, their status and the chat list. Most tests write a message first, then acknowledge it or
 * mark it as failed, with messages from Ann arriving in between. The order of these steps is what
 * is being tested, because a message's position depends on what was stored before it. The helpers
 * and `store` work on the same database, so `page()` shows the result of all earlier steps.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { MessageStatus, orderSeqOf } from './records';
import { ANN, conversation, liveMessage, ME, range, syncedMessage } from './testRecords';
import {
  acknowledge,
  chat,
  clientMsgNos,
  db,
  markFailed,
  openStore,
  page,
  receiveFromAnn,
  store,
  unread,
  write,
} from './testStore';

/** In seconds, like the timestamps of messages. */
const RESENT_AT = 1_800_000_200;

beforeEach(openStore);

describe('outgoing messages', () => {
  it('stay at the end of the chat while they are being sent', () => {
    receiveFromAnn(7);
    // Both messages are written, 'a' before 'b', but only 'a' is needed later, for its
    // acknowledgement.
    const [first] = [write('a'), write('b')];
    const { conversations } = receiveFromAnn(8);
    // Only Ann's messages 7 and 8 count as unread. The last number is 8 although 'b' is the latest
    // message, because unsent messages have no number.
    expect(conversations).toMatchObject([{ lastClientMsgNo: 'b', lastMsgSeq: 8, unreadCount: 2 }]);
    acknowledge(first!, 9);
    receiveFromAnn(10);
    // With number 9, 'a' moves between 8 and 10. 'b' is still being sent, so it stays below
    // message 10, which arrived later.
    expect(clientMsgNos(page().messages)).toEqual(['message-7', 'message-8', 'a', 'message-10', 'b']);
  });

  it('keep their position in the chat if sending fails', () => {
    const message = write('a');
    receiveFromAnn(1);
    expect(markFailed(message)?.conversation?.lastClientMsgNo).toBe('a');
    expect(receiveFromAnn(2).conversations).toMatchObject([{ lastClientMsgNo: 'message-2' }]);
    // By failing, 'a' gives up its place at the end and gets one after message 1, so message 2
    // comes below it.
    expect(clientMsgNos(page().messages)).toEqual(['message-1', 'a', 'message-2']);
    store.startResend('a', RESENT_AT);
    expect(clientMsgNos(page().messages)).toEqual(['message-1', 'message-2', 'a']);
  });

  it('are listed for resending after a restart, unless they were sent or deleted', () => {
    acknowledge(write('sent'), 1);
    write('deleted');
    const { timestamp } = write('first');
    write('second');
    store.deleteMessage('deleted');
    // `failUnsent` only fails messages with a time below the limit, so 'first', whose time equals
    // the limit, is still returned for resending.
    expect(clientMsgNos(store.failUnsent(timestamp))).toEqual(['first', 'second']);
  });

  it('are marked as failed after a restart if they have waited too long', () => {
    acknowledge(write('sent'), 1);
    const { timestamp } = write('old');
    // The limit is one second after the message's time, which is just enough to make it too old.
    expect(store.failUnsent(timestamp + 1)).toEqual([]);
    expect(page().messages).toMatchObject([{ status: MessageStatus.sent }, { status: MessageStatus.failed }]);
  });

  describe('after a logout and a new login', () => {
    beforeEach(() => {
      acknowledge(write('sent'), 1);
      markFailed(write('failed'));
      receiveFromAnn(2);
      write('waiting');
      // The unsent messages must be read before `openStore` replaces the store. Their saved
      // positions are what puts 'failed' between messages 1 and 2 again.
      const unsent = store.getUnsentChats();
      openStore();
      store.addUnsentChats(unsent);
      // Restoring twice must change nothing: `addUnsentChats` skips a message if its insert
      // reports that nothing was added.
      store.addUnsentChats(unsent);
      store.saveConversationSync([conversation([1, 2], { unread: 1 })]);
    });

    it('unsent messages return to their old positions in the chat', () => {
      expect(clientMsgNos(page().messages)).toEqual(['message-1', 'failed', 'message-2', 'waiting']);
    });

    it('an unsent message is still the latest message in the chat list', () => {
      const withoutNews = conversation([], { unread: 1, lastMsgSeq: 2, lastClientMsgNo: 'message-2' });
      // Every time is below Infinity, so 'waiting' fails too. It must remain the latest message
      // although the sync then names message 2 as the last one.
      store.failUnsent(Infinity);
      store.saveConversationSync([withoutNews]);
      expect(store.getConversation(chat)).toMatchObject({ lastClientMsgNo: 'waiting', unreadCount: 1 });
    });
  });

  it('can be sent again after the user has unblocked the receiver', () => {
    const refusal = { ...write('refused'), status: MessageStatus.refusedByReceiver };
    store.saveSendResult(refusal);
    expect(clientMsgNos(store.getUnsentChats().messages)).toEqual(['refused']);
    expect(store.reopenRefused(chat)).toMatchObject({
      messages: [{ status: MessageStatus.failed }],
      conversations: [{ lastClientMsgNo: 'refused' }],
    });
    // The first call turned the refused message into a failed one, so the second call finds
    // nothing to reopen.
    expect(store.reopenRefused(chat).messages).toEqual([]);
  });

  it('all get different positions in the chat, even if 1000 messages are unsent', () => {
    receiveFromAnn(1);
    for (const number of range(1, 1000)) write(`${number}`);
    receiveFromAnn(2);
    // Rows are arrays of columns, so `flat` leaves the bare positions. The 1000 written messages
    // and Ann's two make 1002.
    const positions = db.all('SELECT order_seq FROM message').flat();
    expect(new Set(positions).size).toBe(1002);
  });

  it('remain the chat’s latest messages even if an older message arrives afterwards', () => {
    const message = write('a');
    acknowledge(message, 2);
    // Message 1 raises the unread count to 1, but doesn't replace 'a', which has the higher number
    // 2.
    expect(receiveFromAnn(1).conversations).toMatchObject([
      { lastClientMsgNo: 'a', lastMsgSeq: 2, unreadCount: 1 },
    ]);
  });

  it('stay marked as sent if an error is reported after the server has accepted them', () => {
    const message = write('a');
    acknowledge(message, 1);
    expect(markFailed(message)).toBeUndefined();
    // For a message that is already sent, `startResend` returns it unchanged, without a new
    // position or the status `sending`.
    expect(store.startResend('a', RESENT_AT)?.message.status).toBe(MessageStatus.sent);
  });

  it('can’t be sent again after the user has deleted them', () => {
    markFailed(write('a'));
    store.deleteMessage('a');
    expect(store.startResend('a', RESENT_AT)).toBeUndefined();
    // No time is below 0, so this call fails nothing and would return any message still waiting to
    // be sent.
    expect(store.failUnsent(0)).toEqual([]);
  });

  it('are marked as sent if a sync shows that the server has them', () => {
    const message = write('a');
    markFailed(message);
    const own = syncedMessage(5, { fromUid: ME, clientMsgNo: 'a', payloadJson: message.content });
    const { accepted, messages } = store.saveConversationSync([
      conversation([], { messages: [own], lastMsgSeq: 5 }),
    ]);
    // The synced copy is reported as an accepted message and not as a new one, so `messages` is
    // empty.
    expect(accepted).toMatchObject([{ clientMsgNo: 'a', messageSeq: 5, status: MessageStatus.sent }]);
    expect(messages).toEqual([]);
    // The same `clientSeq` shows that the existing row was updated. Its position now follows from
    // the number 5.
    expect(page().messages).toMatchObject([
      { clientSeq: message.clientSeq, messageId: 'id-5', orderSeq: orderSeqOf(5) },
    ]);
  });

  it('are marked as read if the receiver has read them before the phone learns that they were sent', () => {
    const { content } = write('a');
    // The synced extra calls the field `read`, while the stored record calls it `readed`.
    const extra = { messageId: 'id-5', read: true };
    const own = syncedMessage(5, { fromUid: ME, clientMsgNo: 'a', payloadJson: content, extra });
    expect(store.saveHistory([own])).toMatchObject([{ clientMsgNo: 'a', extra: { readed: true } }]);
  });

  it('are kept if a message from another user has the same client-side id', () => {
    const { clientSeq } = write('a');
    store.receive([liveMessage(3, { clientMsgNo: 'a' })]);
    // Ann's message is delivered twice, and the second delivery must not add a row or raise the
    // unread count above 1.
    store.receive([liveMessage(3, { clientMsgNo: 'a' })]);
    // Eve's message shares both the client-side id and the number 3 with Ann's, but belongs to
    // another chat.
    const fromEve = syncedMessage(3, { clientMsgNo: 'a', fromUid: 'eve', channelId: 'eve' });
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
