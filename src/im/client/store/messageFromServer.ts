import type { MessageExtra, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import { type MessageContent, searchText } from '@/im/contents';
import { type JsonMap, parseJsonMap, readIntFromJson, readStringFromJson } from '@/im/contents/json';
import { CmdContent, UnknownContent } from '@/im/contents/kinds';
import { decodeContent, stripLocalPaths } from '@/im/contents/payload';
import { MessageFlag, type RecvPacket } from '../wire/packets';
import {
  type ChannelKey,
  ChannelType,
  type ExtraChange,
  type MessageRecord,
  MessageStatus,
  OPENED_SNAP,
  orderSeqOf,
} from './records';
import { extraColumns, messageColumns } from './tables';

/** The type of a message whose payload can't be read. */
const UNREADABLE_TYPE = 97;

export const emptyMessage: MessageRecord = {
  ...messageColumns.empty,
  flags: MessageFlag.unread,
  body: UnknownContent.create(),
  extra: extraColumns.empty,
  reactions: [],
};

/** Creates a record for a message that has arrived live over the IM connection. */
export function messageFromPacket(packet: RecvPacket, uid: string): MessageRecord {
  const { messageTime, expire } = packet;
  return applyPayload(uid, {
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

/** Whether the message was changed after it was sent, for example recalled. */
export function hasExtra(info: MessageInfo): info is MessageInfo & { extra: MessageExtra } {
  return info.extra !== undefined && info.extra.messageId !== '0';
}

/** Creates a record for a message from a sync reply. */
export function messageFromServer(info: MessageInfo, uid: string): MessageRecord {
  return applyPayload(uid, {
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
 * Converts the changes to a sent message, such as a recall. Leaves out `extra.version`, because the next sync
 * skips all changes up to the highest stored version, even if the phone doesn't have them yet.
 */
export function extraFromServer(extra: MessageExtra, { channelId, channelType }: ChannelKey): ExtraChange {
  return {
    messageId: extra.messageId,
    channelId,
    channelType,
    readedCount: extra.readCount,
    // Include only true values. They never change back to false, so an older reply that arrives late must not
    // overwrite them.
    ...((extra.read || extra.readCount > 0) && { readed: true }),
    ...(extra.revoke && { revoke: true }),
    ...(extra.isMutualDeleted && { isMutualDeleted: true }),
    revoker: revokerOf(extra),
  };
}

function revokerOf({ peerMessageId, flamed }: MessageExtra): string {
  const wasSwapped = peerMessageId !== '0' && peerMessageId !== '';
  if (wasSwapped) return peerMessageId;
  return flamed ? OPENED_SNAP : '';
}

/**
 * Reads the payload of a message, and sets the fields that depend on it. Accepts invalid payloads, because
 * other users can send them.
 */
function applyPayload(uid: string, message: MessageRecord): MessageRecord {
  const { text, json } = withoutLocalPaths(message.content);
  const type = readIntFromJson(json, 'type') || UNREADABLE_TYPE;
  const body = readBody(type, json);
  const fromUid = message.fromUid || readStringFromJson(json, 'from_uid');
  // In a private chat, `channelId` is the id of the receiver. If this user is the receiver, the message
  // belongs to the chat with the sender, so use the sender's id.
  const isToUser = message.channelType === ChannelType.person && message.channelId === uid && fromUid !== '';
  return {
    ...message,
    status: MessageStatus.sent,
    orderSeq: orderSeqOf(message.messageSeq),
    fromUid,
    channelId: isToUser ? fromUid : message.channelId,
    type,
    content: text,
    body,
    searchableWord: searchText(body),
    isDeleted: message.isDeleted || type === CmdContent.type || !isVisibleTo(uid, json),
  };
}

/**
 * Whether this user may see the message. If the payload contains a list `visibles`, only the users in that
 * list can see the message.
 */
function isVisibleTo(uid: string, payload: JsonMap): boolean {
  return !Array.isArray(payload.visibles) || payload.visibles.includes(uid);
}

/**
 * Removes local paths from a payload. Most payloads contain none, so a regular expression checks that first.
 * Unicode escapes could hide a local path, so the expression also matches them.
 */
function withoutLocalPaths(text: string): { text: string; json: JsonMap } {
  const json = parseJsonMap(text) ?? {};
  if (!/ocalPath|\\u/.test(text)) return { text, json };
  try {
    const stripped = stripLocalPaths(json) as JsonMap;
    return { text: JSON.stringify(stripped), json: stripped };
  } catch {
    // The payload is nested so deeply that the recursion has overflowed the stack.
    return { text: '', json: {} };
  }
}

/** Decodes a payload, and returns `UnknownContent` if that fails. */
export function readBody(type: number, payload: JsonMap): MessageContent {
  try {
    return decodeContent(type, payload);
  } catch {
    return UnknownContent.create();
  }
}
