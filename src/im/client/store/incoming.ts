import type { MessageExtra, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import { searchText } from '@/im/contents';
import { type JsonMap, parseJsonMap, readIntFromJson, readStringFromJson } from '@/im/contents/json';
import { CmdContent, UnknownContent } from '@/im/contents/kinds';
import { decodeContent, stripLocalPaths } from '@/im/contents/payload';
import { MessageFlag, type RecvPacket } from '../wire/packets';
import { type ChannelKey, ChannelType, type ExtraChange, type MessageRecord, MessageStatus } from './records';
import { extraColumns, messageColumns } from './tables';

/** The type of a message whose payload can't be read. */
export const UNREADABLE = 97;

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

/** A message out of a sync reply. */
export function messageFromServer(info: MessageInfo, uid: string): MessageRecord {
  return readPayload(uid, {
    ...emptyMessage,
    messageId: info.messageId,
    messageSeq: Number(info.messageSeq),
    clientMsgNo: info.clientMsgNo || info.messageId,
    fromUid: info.fromUid,
    channelId: info.channelId,
    channelType: info.channelType,
    timestamp: info.timestamp,
    isDeleted: info.isDeleted,
    content: info.payloadJson,
  });
}

/**
 * What the server says of a message's later life, in the fields that it knows. The version is left to the sync
 * of extras: it stands for everything up to it, and here comes only a part.
 */
export function extraFromServer(extra: MessageExtra, { channelId, channelType }: ChannelKey): ExtraChange {
  const hasPeer = extra.peerMessageId !== '0' && extra.peerMessageId !== '';
  return {
    messageId: extra.messageId,
    channelId,
    channelType,
    readed: extra.read || extra.readCount > 0,
    readedCount: extra.readCount,
    revoke: extra.revoke,
    isMutualDeleted: extra.isMutualDeleted,
    revoker: hasPeer ? extra.peerMessageId : extra.flamed ? '1' : '',
  };
}

/** Fills in what the payload says. Whatever somebody sent, it gives a message and never fails. */
function readPayload(uid: string, message: MessageRecord): MessageRecord {
  const arrived = { ...message, status: MessageStatus.sent, orderSeq: message.messageSeq * 1000 };
  const payload = withoutLocalPaths(message.content);
  if (!payload) return { ...inOwnChannel(arrived, uid), type: UNREADABLE };
  const fromUid = message.fromUid || readStringFromJson(payload.json, 'from_uid');
  const type = readIntFromJson(payload.json, 'type') || UNREADABLE;
  const body = readBody(type, payload.json);
  return {
    ...inOwnChannel({ ...arrived, fromUid }, uid),
    type,
    content: payload.text,
    body,
    searchableWord: searchText(body),
    isDeleted: message.isDeleted || type === CmdContent.type || !isVisibleTo(uid, payload.json),
  };
}

/** A message to this user is filed under who wrote it. */
function inOwnChannel(message: MessageRecord, uid: string): MessageRecord {
  const { channelId, channelType, fromUid } = message;
  const isToMe = channelType === ChannelType.person && channelId === uid && fromUid !== '';
  return isToMe ? { ...message, channelId: fromUid } : message;
}

/** The list "visibles" names those who may see the message; without one everybody may. */
function isVisibleTo(uid: string, payload: JsonMap): boolean {
  return !Array.isArray(payload.visibles) || payload.visibles.includes(uid);
}

/** The first test spares nearly all payloads the second look; a key can also be written with escapes. */
function withoutLocalPaths(text: string): { text: string; json: JsonMap } | undefined {
  const json = parseJsonMap(text);
  if (!json || !/ocalPath|\\u/.test(text)) return json && { text, json };
  try {
    const stripped = stripLocalPaths(json) as JsonMap;
    return { text: JSON.stringify(stripped), json: stripped };
  } catch {
    // Nested deeper than anybody writes by hand.
    return undefined;
  }
}

export function readBody(type: number, payload: JsonMap | undefined) {
  try {
    return payload ? decodeContent(type, payload) : UnknownContent.create();
  } catch {
    return UnknownContent.create();
  }
}
