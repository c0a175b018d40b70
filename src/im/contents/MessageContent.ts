import type * as kinds from './kinds';

type Kinds = typeof kinds;
type AnyKind = ReturnType<Kinds[keyof Kinds]['create']>;

/** What a message says: one of the kinds, told apart by `type`, with what any of them may carry besides. */
export type MessageContent = AnyKind & {
  /** The message that this one answers. */
  reply?: MessageReply;
  entities?: MessageEntity[];
  mention?: MessageMention;
  /** The same in English. Only the product writes in both languages. */
  english?: MessageContent;
};

export type ContentType = MessageContent['type'];
export type ContentOfType<Type extends ContentType> = Extract<MessageContent, { type: Type }>;

/** The kinds that carry a file. */
export type MediaContent = Extract<MessageContent, { url: string }>;

export interface MessageReply {
  /** The message that began the chain of quotes. */
  rootMid: string;
  messageId: string;
  messageSeq: number;
  fromUid: string;
  fromName: string;
  payload?: MessageContent;
}

/** A marked span of the text. */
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
