import { isJsonMap, type JsonMap, readIntFromJson, readStringFromJson } from './json';
import * as kinds from './kinds';
import type { MessageContent, MessageEntity, MessageMention, MessageReply } from './MessageContent';

interface ContentCodec {
  type: number;
  decode(payload: JsonMap): MessageContent;
  encode(content: MessageContent): JsonMap;
  searchText(content: MessageContent): string;
}

// TypeScript can't infer that `codecOf` returns the codec for the type of the content.
const codecs = new Map((Object.values(kinds) as unknown as ContentCodec[]).map((kind) => [kind.type, kind]));

export function codecOf(type: number): ContentCodec {
  return codecs.get(type) ?? codecs.get(kinds.UnknownContent.type)!;
}

/** Quotes in received messages are cut off at this depth, because deeper nesting could overflow the stack. */
const MAX_QUOTE_DEPTH = 10;

/** Decodes a payload. Invalid fields are read as empty, and unknown types as `UnknownContent`. */
export function decodeContent(type: number, payload: JsonMap, depth = 0): MessageContent {
  const content = codecOf(type).decode(payload);
  if (isJsonMap(payload.reply) && depth < MAX_QUOTE_DEPTH) content.reply = decodeReply(payload.reply, depth);
  if (Array.isArray(payload.entities))
    content.entities = payload.entities.filter(isJsonMap).map(decodeEntity);
  if (isJsonMap(payload.mention)) content.mention = decodeMention(payload.mention);
  if (depth === 0 && isJsonMap(payload.english)) content.english = codecOf(type).decode(payload.english);
  return content;
}

function decodeReply(reply: JsonMap, depth: number): MessageReply {
  const payload = isJsonMap(reply.payload) ? reply.payload : undefined;
  return {
    rootMid: readStringFromJson(reply, 'root_mid'),
    messageId: readStringFromJson(reply, 'message_id'),
    messageSeq: readIntFromJson(reply, 'message_seq'),
    fromUid: readStringFromJson(reply, 'from_uid'),
    fromName: readStringFromJson(reply, 'from_name'),
    ...(payload && { payload: decodeContent(readIntFromJson(payload, 'type'), payload, depth + 1) }),
  };
}

function decodeEntity(entity: JsonMap): MessageEntity {
  return {
    offset: readIntFromJson(entity, 'offset'),
    length: readIntFromJson(entity, 'length'),
    type: readStringFromJson(entity, 'type'),
    value: readStringFromJson(entity, 'value'),
  };
}

function decodeMention(mention: JsonMap): MessageMention {
  const uids = Array.isArray(mention.uids) ? mention.uids : [];
  return {
    all: readIntFromJson(mention, 'all') === 1,
    uids: uids.filter((uid): uid is string => typeof uid === 'string'),
  };
}

/** Returns the JSON string for the database. For messages to the server, use `encodeForSending`. */
export function encodeMessagePayload(content: MessageContent): string {
  return stringify(payloadOf(content));
}

/** Returns the JSON string for the server, without the paths of files on this phone. */
export function encodeForSending(content: MessageContent): string {
  return stringify(stripLocalPaths(payloadOf(content)));
}

function payloadOf(content: MessageContent): JsonMap {
  const { reply, entities, mention, english } = content;
  return {
    ...codecOf(content.type).encode(content),
    ...(reply && { reply: encodeReply(reply) }),
    ...(entities?.length && { entities }),
    ...(mention && { mention: encodeMention(mention) }),
    ...(english && { english: codecOf(content.type).encode(english) }),
  };
}

/** Encodes the quoted message. If that message is a reply itself, its own quote is left out. */
function encodeReply(reply: MessageReply): JsonMap {
  return {
    root_mid: reply.rootMid,
    message_id: reply.messageId,
    message_seq: reply.messageSeq,
    from_uid: reply.fromUid,
    from_name: reply.fromName,
    ...(reply.payload && { payload: codecOf(reply.payload.type).encode(reply.payload) }),
  };
}

function encodeMention({ all, uids }: MessageMention): JsonMap {
  return { ...(all && { all: 1 }), ...(uids.length > 0 && { uids }) };
}

/**
 * Writes whole degrees with a decimal point, because other clients reject coordinates without one. The
 * pattern matches only keys, because quotes inside texts are escaped.
 */
export function stringify(payload: unknown): string {
  return JSON.stringify(payload).replace(/"(lng|lat)":(-?\d+)(?=[,}])/g, '"$1":$2.0');
}

const LOCAL_KEYS = new Set(['localPath', 'coverLocalPath']);

/**
 * Removes the paths of files on the sender's phone. Other phones can't use them, and must never open a path
 * that comes from another user.
 */
export function stripLocalPaths(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(stripLocalPaths);
  if (!isJsonMap(value)) return value;
  const entries = Object.entries(value).filter(([key]) => !LOCAL_KEYS.has(key));
  return Object.fromEntries(entries.map(([key, inner]) => [key, stripLocalPaths(inner)]));
}
