import type * as kinds from './kinds';

type Kinds = typeof kinds;
type AnyKind = ReturnType<Kinds[keyof Kinds]['create']>;

/**
 * The content of a message: one of the kinds, distinguished by `type`, and fields that all kinds may have.
 */
export type MessageContent = AnyKind & {
  /** The quoted message, if this message is a reply. */
  reply?: MessageReply;
  entities?: MessageEntity[];
  mention?: MessageMention;
  /** The English translation. Only messages from system accounts have one. */
  english?: MessageContent;
};

export type ContentType = MessageContent['type'];
export type ContentOfType<Type extends ContentType> = Extract<MessageContent, { type: Type }>;

export type MediaContent = Extract<MessageContent, { url: string }>;

export interface MessageReply {
  /** The id of the first message in the chain of replies. */
  rootMid: string;
  messageId: string;
  messageSeq: number;
  fromUid: string;
  fromName: string;
  payload?: MessageContent;
}

/** A part of the text with a special meaning, such as a link. */
export interface MessageEntity {
  offset: number;
  length: number;
  type: string;
  value: string;
}

export interface MessageMention {
  all: boolean;
  uids: string[];
}

export function isMediaContent(content: MessageContent): content is MediaContent {
  return 'url' in content;
}

/** Whether every file of the content has been uploaded. */
export function hasAllCovers(content: MediaContent): boolean {
  return content.url !== '' && !('coverUrl' in content && content.coverUrl === '');
}
