/*
 * Checks the order, lookups and change notifications of `ChatMessages` without a server or a
 * rendered list. The tests build plain records whose `orderSeq` decides their place, pass them to
 * `addHistory`, `addNew`, `replace` or `remove`, and compare what can be read afterwards. Records
 * that are still being sent get an `orderSeq` above that of the numbered ones, so they sort last.
 * Each test creates its own `ChatMessages`, so no state carries over.
 */
import { autorun } from 'mobx';
import { describe, expect, it } from 'vitest';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { type MessageRecord, MessageStatus, MIN_SENDING_ORDER_SEQ } from '@/im/client/store/records';
import { TextContent } from '@/im/contents';
import { ChatMessages } from './ChatMessages';

/** A message that the server has numbered. Its `clientMsgNo` is "no 1" if the number is 1. */
const numbered = (messageSeq: number, fields: Partial<MessageRecord> = {}): MessageRecord => ({
  ...emptyMessage,
  clientMsgNo: `no ${messageSeq}`,
  messageId: `id ${messageSeq}`,
  messageSeq,
  orderSeq: messageSeq * 1000,
  ...fields,
});
/** A message that is still being sent. */
const sending = (clientMsgNo: string, clientSeq: number) =>
  numbered(0, { clientMsgNo, messageId: '', orderSeq: MIN_SENDING_ORDER_SEQ + clientSeq, clientSeq });

/**
 * Strips the `no ` prefix, so messages 1 and 3 read as "1 3", while names such as `first` stay
 * whole.
 */
const orderOf = (messages: ChatMessages) =>
  messages.all.map(({ clientMsgNo }) => clientMsgNo.replace('no ', '')).join(' ');

describe('ChatMessages', () => {
  it('sorts messages that arrive in any order', () => {
    const messages = new ChatMessages();
    messages.addHistory([11, 12, 13, 14, 15].map((seq) => numbered(seq)));
    messages.addHistory([6, 7, 9, 10].map((seq) => numbered(seq)));
    // Neither message is older than 6, the oldest one loaded, so both skip the faster path for
    // older pages. They are sorted to 8, 16 and then placed one by one: 8 after 7, and 16 after
    // 15.
    messages.addHistory([numbered(16), numbered(8)]);
    expect(orderOf(messages)).toBe('6 7 8 9 10 11 12 13 14 15 16');
  });

  it('doesn’t add a message twice', () => {
    const messages = new ChatMessages();
    messages.addHistory([numbered(2), numbered(3)]);
    messages.addHistory([numbered(1), numbered(2)]);
    expect(orderOf(messages)).toBe('1 2 3');
  });

  it('lets screen readers announce messages that arrive while the chat is open, even in an empty chat', () => {
    const liveIn = ({ blocks }: ChatMessages) =>
      blocks.filter(({ isLive }) => isLive).flatMap(({ clientMsgNos }) => clientMsgNos);
    const emptyChat = new ChatMessages();
    // No message precedes this one, so it is inserted without a predecessor. It must still count
    // as live.
    emptyChat.addNew([numbered(1)]);
    expect(liveIn(emptyChat)).toEqual(['no 1']);

    const chatWithHistory = new ChatMessages();
    chatWithHistory.addHistory([numbered(1)]);
    chatWithHistory.addNew([numbered(2), numbered(3)]);
    expect(liveIn(chatWithHistory)).toEqual(['no 2', 'no 3']);
  });

  it('removes a message', () => {
    const messages = new ChatMessages();
    messages.addHistory([numbered(1), numbered(2), numbered(3)]);
    messages.remove('no 2');
    expect(orderOf(messages)).toBe('1 3');
  });

  it('keeps unsent messages at the end until they are sent', () => {
    const messages = new ChatMessages();
    messages.addHistory([sending('first', 1), sending('second', 2), sending('third', 3)]);
    messages.addHistory([numbered(6)]);
    expect(orderOf(messages)).toBe('6 first second third');
    // Order 7000 still fits between message 6 at 6000 and `second`, so `first` keeps its place.
    messages.replace(numbered(7, { clientMsgNo: 'first' }));
    messages.replace(numbered(8, { clientMsgNo: 'second' }));
    // The last message with an order below 9000 is `second`, now at 8000. Message 9 therefore
    // lands between it and `third`, which is still being sent.
    messages.addHistory([numbered(9)]);
    expect(orderOf(messages)).toBe('6 first second 9 third');
  });

  it('doesn’t re-render the list when the server accepts a message that stays in place', () => {
    const messages = new ChatMessages();
    messages.addHistory([sending('first', 1), sending('second', 2)]);
    const { blocks } = messages;
    messages.replace(numbered(7, { clientMsgNo: 'first' }));
    // `toBe` compares identity: an equal but newly built array would fail, because it would
    // re-render the list.
    expect(messages.blocks).toBe(blocks);
  });

  it('shows failed messages above messages that are still being sent', () => {
    const messages = new ChatMessages();
    messages.addHistory([sending('first', 1), sending('second', 2)]);
    // Order 1 is below that of `first`, so the message moves to the top. Message 1 then has order
    // 1000 and goes between the two.
    messages.replace({ ...sending('second', 2), orderSeq: 1, status: MessageStatus.failed });
    messages.addHistory([numbered(1)]);
    expect(orderOf(messages)).toBe('second 1 first');
  });

  it('notifies only the observers of the message that has changed', () => {
    const messages = new ChatMessages();
    messages.addHistory([numbered(1), numbered(2)]);
    messages.addHistory([numbered(3)]);
    const notified: string[] = [];
    autorun(() => notified.push(`one ${messages.get('no 1')?.status}`));
    autorun(() => notified.push(`two ${messages.get('no 2')?.status}`));
    autorun(() => notified.push(`list ${messages.blocks.length}`));
    autorun(() => notified.push(`quote of ${messages.getByMessageId('id 4')?.clientMsgNo}`));
    // Each `autorun` runs once when it is created. Dropping those entries leaves only the
    // reactions to the changes below.
    notified.length = 0;
    messages.replace(numbered(2, { status: 1 }));
    // The quote's observer looked up `id 4` before it existed, and must still be notified when it
    // is stored.
    messages.addHistory([numbered(4)]);
    expect(notified).toEqual(['two 1', 'quote of no 4']);
  });

  it('updates the quote in a reply when the quoted message is recalled', () => {
    const messages = new ChatMessages();
    const quoted = numbered(1);
    // Only the reply is loaded. `replace` must update its quote before it returns early for the
    // unknown message 1.
    messages.addHistory([numbered(8, { quoted })]);
    messages.replace({ ...quoted, extra: { ...quoted.extra, revoke: true } });
    expect(messages.get('no 8')!.quoted).toMatchObject({ extra: { revoke: true }, isDeleted: false });
  });

  it('updates the quote in a reply when the quoted message is deleted', () => {
    const messages = new ChatMessages();
    const reply = { rootMid: '', messageId: 'id 2', messageSeq: 2, fromUid: '', fromName: '' };
    messages.addHistory([
      numbered(2),
      numbered(8, { quoted: numbered(1) }),
      numbered(9, { body: { ...TextContent.create(), reply } }),
    ]);
    // Message 1 isn't loaded, so the copy inside the reply is marked as deleted. Message 2 is
    // loaded, and message 9 refers to it only in its body, so its quote is built from the stored
    // record.
    messages.remove('no 1');
    messages.remove('no 2');
    expect(messages.get('no 8')!.quoted!.isDeleted).toBe(true);
    expect(messages.get('no 9')!.quoted!.isDeleted).toBe(true);
  });
});
