import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { encodeMessagePayload, TextContent } from '@/im/contents';
import type { HistoryRequest } from './History';
import { ImStore } from './ImStore';
import { emptyMessage } from './messageFromServer';
import { migrate } from './migrate';
import { ChannelType, type MessageRecord, MessageStatus, orderSeqOf } from './records';
import { SqlHandle } from './SqlHandle';
import { schemaScripts } from './sql';
import { ANN, liveMessage, ME } from './testRecords';

const sqlite = await sqlite3InitModule();
/** The chat with Ann. */
export const chat = { channelId: ANN, channelType: ChannelType.person };
/** The current database. Each call to `openStore` replaces it. */
export let db: SqlHandle;
export let store: ImStore;

export function openStore(): void {
  db = new SqlHandle(sqlite, new sqlite.oo1.DB(':memory:'));
  migrate(db, schemaScripts, 0);
  store = new ImStore(db, ME);
}

/** Opens the same database again, as after a restart of the app. */
export function reopenStore(): void {
  store = new ImStore(db, ME);
}

/** Receives Ann's messages with these sequence numbers over the IM connection. */
export const receiveFromAnn = (...messageSeqs: number[]) =>
  store.receive(messageSeqs.map((messageSeq) => liveMessage(messageSeq)));

/** Reads a page of the chat with Ann. By default, it ends with the newest message. */
export const page = (from: Partial<HistoryRequest> = {}) =>
  store.getHistoryPage({ ...chat, orderSeq: 0, isInclusive: false, direction: 'older', ...from });
export const seqs = (messages: readonly MessageRecord[]) => messages.map((message) => message.messageSeq);
export const unread = () => store.getConversation(chat)?.unreadCount;

/** Stores a message from the user as if it were being sent. */
export function write(
  clientMsgNo: string,
  content = TextContent.create({ text: clientMsgNo }),
): MessageRecord {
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

export const acknowledge = (message: MessageRecord, messageSeq: number) =>
  store.saveSendResult({
    ...message,
    status: MessageStatus.sent,
    messageId: `id-${messageSeq}`,
    messageSeq,
    orderSeq: orderSeqOf(messageSeq),
  });

export const markFailed = (message: MessageRecord) =>
  store.saveSendResult({ ...message, status: MessageStatus.failed });
export const clientMsgNos = (messages: readonly MessageRecord[]) =>
  messages.map((message) => message.clientMsgNo);
