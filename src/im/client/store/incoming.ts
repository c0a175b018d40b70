import type { MessageExtra, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import { type MessageContent, searchText } from '@/im/contents';
import { type JsonMap, parseJsonMap, readIntFromJson, readStringFromJson } from '@/im/contents/json';
import { CmdContent, UnknownContent } from '@/im/contents/kinds';
import { decodeContent, stripLocalPaths } from '@/im/contents/payload';
import { MessageFlag, type RecvPacket } from '../wire/packets';
import { type ChannelKey, ChannelType, type ExtraChange, type MessageRecord, MessageStatus } from './records';
import { extraColumns, messageColumns } from './tables';

/** The type of a message whose payload can't be read. */
const UNREADABLE = 97;

export const emptyMessage: MessageRecord = {
  ...messageColumns.empty,
  flags: MessageFlag.unread,
  body: UnknownContent.create(),
  extra: extraColumns.empty,
  reactions: [],
};

/** A message that arrived over the connection. */
export function messageFromPacket(packet: RecvPacket, uid: string): MessageRecord {
  const { messageTime, expire } = packet;
  return readPayload(uid, {
    ...emptyMessage,
    flags: packet.flags,
    setting: packet.setting,
    messageId: packet.messageId,
    messageSeq: packet.messageSeq,
    clientMsgNo: packet.clientMsgNo || packet.messageId,
    fromUid: packet.fromUID,
    channelId: packet.channelId,
    channelType: packet.channelType,
    timestamp: messageTime,
    topicId: packet.topic,
    expireTime: expire,
    expireTimestamp: expire > 0 ? messageTime + expire : 0,
    content: packet.payload,
  });
}

/** Whether the server says what became of the message since it was sent. */
export function hasExtra(info: MessageInfo): info is MessageInfo & { extra: MessageExtra } {
  return info.extra !== undefined && info.extra.messageId !== '0';
}

/** A message out of a sync reply. */
export function messageFromServer(info: MessageInfo, uid: string): MessageRecord {
  return readPayload(uid, {
    ...emptyMessage,
    flags: info.header?.redDot === 0 ? 0 : MessageFlag.unread,
    messageId: info.messageId,
    messageSeq: Number(info.messageSeq),
    clientMsgNo: info.clientMsgNo || info.messageId,
    fromUid: info.fromUid,
    channelId: info.channelId,
    channelType: info.channelType,
    timestamp: info.timestamp,
    isDeleted: info.isDeleted || (info.extra?.isMutualDeleted ?? false),
    content: info.payloadJson,
    extra: hasExtra(info)
      ? { ...extraColumns.empty, ...extraFromServer(info.extra, info) }
      : extraColumns.empty,
  });
}

/**
 * What the server says of a message's later life, in the fields that it knows. The version is left to the
 * sync of extras: it stands for everything up to it, and here comes only a part.
 */
export function extraFromServer(extra: MessageExtra, { channelId, channelType }: ChannelKey): ExtraChange {
  const hasPeer = extra.peerMessageId !== '0' && extra.peerMessageId !== '';
  return {
    messageId: extra.messageId,
    channelId,
    channelType,
    readedCount: extra.readCount,
    // Each of these happens once: an older answer doesn't know of it yet.
    ...((extra.read || extra.readCount > 0) && { readed: true }),
    ...(extra.revoke && { revoke: true }),
    ...(extra.isMutualDeleted && { isMutualDeleted: true }),
    revoker: hasPeer ? extra.peerMessageId : extra.flamed ? '1' : '',
  };
}

/** Fills in what the payload says. Whatever somebody sent, it gives a message and never fails. */
function readPayload(uid: string, message: MessageRecord): MessageRecord {
  const { text, json } = withoutLocalPaths(message.content);
  const type = readIntFromJson(json, 'type') || UNREADABLE;
  const body = readBody(type, json);
  const fromUid = message.fromUid || readStringFromJson(json, 'from_uid');
  // A message to this user is filed under who wrote it.
  const isToMe = message.channelType === ChannelType.person && message.channelId === uid && fromUid !== '';
  return {
    ...message,
    status: MessageStatus.sent,
    orderSeq: message.messageSeq * 1000,
    fromUid,
    channelId: isToMe ? fromUid : message.channelId,
    type,
    content: text,
    body,
    searchableWord: searchText(body),
    isDeleted: message.isDeleted || type === CmdContent.type || !isVisibleTo(uid, json),
  };
}

/** The list "visibles" names those who may see the message; without one everybody may. */
function isVisibleTo(uid: string, payload: JsonMap): boolean {
  return !Array.isArray(payload.visibles) || payload.visibles.includes(uid);
}

/** The first test spares nearly all payloads the second look; a key can also be written with escapes. */
function withoutLocalPaths(text: string): { text: string; json: JsonMap } {
  const json = parseJsonMap(text) ?? {};
  if (!/ocalPath|\\u/.test(text)) return { text, json };
  try {
    const stripped = stripLocalPaths(json) as JsonMap;
    return { text: JSON.stringify(stripped), json: stripped };
  } catch {
    // Nested deeper than anybody writes by hand.
    return { text: '', json: {} };
  }
}

/** What a payload says; a stored one is read again each time. */
export function readBody(type: number, payload: JsonMap): MessageContent {
  try {
    return decodeContent(type, payload);
  } catch {
    return UnknownContent.create();
  }
}
