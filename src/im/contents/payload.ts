import { isJsonMap, type JsonMap, readIntFromJson, readStringFromJson } from './json';
import * as kinds from './kinds';
import type { MessageContent, MessageEntity, MessageMention, MessageReply } from './MessageContent';

/** The part that all kinds have in common, for looking one up by its number. */
interface ContentCodec {
  type: number;
  decode(payload: JsonMap): MessageContent;
  encode(content: MessageContent): JsonMap;
  searchText(content: MessageContent): string;
}

const codecs = new Map((Object.values(kinds) as unknown as ContentCodec[]).map((kind) => [kind.type, kind]));

function codecOf(type: number): ContentCodec {
  return codecs.get(type) ?? codecs.get(kinds.UnknownContent.type)!;
}

/** Our app quotes one level deep. What is nested much deeper was made to break whoever copies it. */
const DEEPEST_QUOTE = 10;

/** Reads a payload, whoever wrote it: a wrong field reads as empty, an unknown type as `UnknownContent`. */
export function decodeContent(type: number, payload: JsonMap, level = 0): MessageContent {
  const content = codecOf(type).decode(payload);
  if (isJsonMap(payload.reply) && level < DEEPEST_QUOTE) content.reply = decodeReply(payload.reply, level);
  if (Array.isArray(payload.entities))
    content.entities = payload.entities.filter(isJsonMap).map(decodeEntity);
  if (isJsonMap(payload.mention)) content.mention = decodeMention(payload.mention);
  if (level === 0 && isJsonMap(payload.english)) content.english = codecOf(type).decode(payload.english);
  return content;
}

function decodeReply(reply: JsonMap, level: number): MessageReply {
  const payload = isJsonMap(reply.payload) ? reply.payload : undefined;
  return {
    rootMid: readStringFromJson(reply, 'root_mid'),
    messageId: readStringFromJson(reply, 'message_id'),
    messageSeq: readIntFromJson(reply, 'message_seq'),
    fromUid: readStringFromJson(reply, 'from_uid'),
    fromName: readStringFromJson(reply, 'from_name'),
    ...(payload && { payload: decodeContent(readIntFromJson(payload, 'type'), payload, level + 1) }),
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

const BETWEEN_LANGUAGES = '\u001f';

/** What the message search looks at: the words in each language in which the product wrote them. */
export const searchText = (content: MessageContent): string =>
  [content, content.english]
    .flatMap((words) => (words ? codecOf(words.type).searchText(words).trim() : []))
    .join(BETWEEN_LANGUAGES);

/** Emoji are written as codes such as [1003], links as <uri=target>label</uri>. */
const MARKUP = /\[10\d\d\]|<uri=[^>\n]+>(.+?)<\/uri>/g;

/** Leaves only what the user sees as words, so that a search doesn't find the number of an emoji or a link's target. */
export const withoutMarkup = (text: string): string =>
  text.replace(MARKUP, (_, label: string | undefined) => label ?? ' ');

/** Of a text that was found, the words that its reader gets to see; the others if only they hold the keyword. */
export function foundWords(text: string, keyword: string, language: 'zh' | 'en'): string {
  const [chinese = '', english = chinese] = text.split(BETWEEN_LANGUAGES);
  const [own, other] = language === 'en' ? [english, chinese] : [chinese, english];
  const holds = (words: string) => withoutMarkup(words).toLowerCase().includes(keyword.toLowerCase());
  return holds(own) || !holds(other) ? own : other;
}

/** The JSON text that the database keeps. */
export function encodeMessagePayload(content: MessageContent): string {
  return stringify(payloadOf(content));
}

/** The JSON text that goes to others. */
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

/** The quoted content goes without what it quoted itself. */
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

/** Other clients refuse coordinates without a decimal point. Quotes inside texts are escaped, so only keys match. */
export function stringify(payload: unknown): string {
  return JSON.stringify(payload).replace(/"(lng|lat)":(-?\d+)(?=[,}])/g, '"$1":$2.0');
}

const LOCAL_KEYS = new Set(['localPath', 'coverLocalPath']);

/**
 * A copy without the paths of files on a phone. They mean nothing on another one, and a path that
 * somebody else wrote must never be opened here.
 */
export function stripLocalPaths(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(stripLocalPaths);
  if (!isJsonMap(value)) return value;
  const entries = Object.entries(value).filter(([key]) => !LOCAL_KEYS.has(key));
  return Object.fromEntries(entries.map(([key, inner]) => [key, stripLocalPaths(inner)]));
}
