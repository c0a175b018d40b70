import { autorun } from 'mobx';
import { expect, it } from 'vitest';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { type MessageRecord, MessageStatus, MIN_SENDING_ORDER_SEQ } from '@/im/client/store/records';
import { TextContent } from '@/im/contents';
import { ChatMessages } from './ChatMessages';

const numbered = (messageSeq: number, fields: Partial<MessageRecord> = {}): MessageRecord => ({
  ...emptyMessage,
  clientMsgNo: `no ${messageSeq}`,
  messageId: `id ${messageSeq}`,
  messageSeq,
  orderSeq: messageSeq * 1000,
  ...fields,
});
/** A message that is still being sent. */
const waiting = (clientMsgNo: string, clientSeq: number) =>
  numbered(0, { clientMsgNo, messageId: '', orderSeq: MIN_SENDING_ORDER_SEQ + clientSeq, clientSeq });
const order = (messages: ChatMessages) =>
  messages.blocks
    .flatMap(({ clientMsgNos }) => clientMsgNos.map((clientMsgNo) => clientMsgNo.replace('no ', '')))
    .join(' ');

it('ChatMessages sorts older pages, late messages and new ones, and ignores duplicates', () => {
  const messages = new ChatMessages();
  messages.add([11, 12, 13, 14, 15].map((seq) => numbered(seq)));
  messages.add([6, 7, 9, 10, 11].map((seq) => numbered(seq)));
  messages.add([numbered(16), numbered(8)]);
  expect(order(messages)).toBe('6 7 8 9 10 11 12 13 14 15 16');
  messages.remove('no 8');
  expect(order(messages)).toBe('6 7 9 10 11 12 13 14 15 16');
});

it('ChatMessages keeps unsent messages at the end until they are sent', () => {
  const messages = new ChatMessages();
  messages.add([waiting('first', 1), waiting('second', 2), waiting('third', 3)]);
  messages.add([numbered(6)]);
  expect(order(messages)).toBe('6 first second third');
  const { blocks } = messages;
  messages.replace(numbered(7, { clientMsgNo: 'first' }));
  messages.replace(numbered(8, { clientMsgNo: 'second' }));
  expect(messages.blocks).toBe(blocks);
  messages.add([numbered(9)]);
  expect(order(messages)).toBe('6 first second 9 third');
});

it('ChatMessages puts a failed message before those that are still being sent', () => {
  const messages = new ChatMessages();
  messages.add([waiting('first', 1), waiting('second', 2)]);
  messages.replace({ ...waiting('second', 2), orderSeq: 1, status: MessageStatus.failed });
  messages.add([numbered(1)]);
  expect(order(messages)).toBe('second 1 first');
});

it('ChatMessages notifies only the observers of the message that has changed', () => {
  const messages = new ChatMessages();
  messages.add([numbered(1), numbered(2)]);
  messages.add([numbered(3)]);
  const notified: string[] = [];
  autorun(() => notified.push(`one ${messages.get('no 1')?.status}`));
  autorun(() => notified.push(`two ${messages.get('no 2')?.status}`));
  autorun(() => notified.push(`list ${messages.blocks.length}`));
  autorun(() => notified.push(`quote of ${messages.byId('id 4')?.clientMsgNo}`));
  notified.length = 0;
  messages.replace(numbered(2, { status: 1 }));
  messages.add([numbered(4)]);
  expect(notified).toEqual(['two 1', 'quote of no 4']);
});

it('a reply is updated when its quoted message is recalled or deleted', () => {
  const messages = new ChatMessages();
  const quoted = numbered(1);
  messages.add([numbered(8, { quoted }), numbered(9)]);
  const shown = () => {
    const { extra, isDeleted } = messages.get('no 8')!.quoted!;
    return [extra.revoke, isDeleted];
  };
  messages.replace({ ...quoted, extra: { ...quoted.extra, revoke: true } });
  expect(shown()).toEqual([true, false]);
  messages.remove('no 1');
  expect(shown()).toEqual([true, true]);
  const reply = { rootMid: '', messageId: 'id 9', messageSeq: 9, fromUid: '', fromName: '' };
  messages.add([numbered(10, { body: { ...TextContent.create(), reply } })]);
  messages.remove('no 9');
  expect(messages.get('no 10')?.quoted?.isDeleted).toBe(true);
});
