import type { MessageContent } from '@/im/contents';
import type { JsonMap } from '@/im/contents/json';

/**
 * What the database holds, as plain values that are never changed: whoever shows one and learns of a change
 * replaces it. Each field is the column of the same name (`clientMsgNo` is client_msg_no).
 */
export interface MessageRecord extends MessageRow {
  /** Bits of MessageFlag. They travel with the message and are not stored. */
  flags: number;
  /** The payload, read. */
  body: MessageContent;
  /** The server's side of the message. Empty for one that the server has said nothing about. */
  extra: MessageExtraRecord;
  reactions: readonly ReactionRecord[];
  /** Who sent it, in a group. */
  member?: ChannelMemberRecord;
  /** The message that this one answers, as the phone has it: in the payload its sender can claim anything. */
  quoted?: MessageRecord;
}

export interface MessageRow {
  /** The row's number; 0 for a message without a row. */
  clientSeq: number;
  /**
   * The server's id, as text: it passes what a number can hold. Empty until the server has accepted the
   * message.
   */
  messageId: string;
  /** The message's number in its channel; 0 until the server has accepted it. */
  messageSeq: number;
  /**
   * Sorts a chat: 1000 times `messageSeq`. What is still being sent stands behind everything else, from
   * `WAITING` on; a message that failed stays behind those that were there then.
   */
  orderSeq: number;
  /** Seconds since 1970. */
  timestamp: number;
  fromUid: string;
  /** For a person's channel, the other user's uid. */
  channelId: string;
  channelType: number;
  topicId: string;
  /** The content's type as it was sent; 97 for a payload that can't be read. */
  type: number;
  /** The payload: JSON text. */
  content: string;
  /** A `MessageStatus`, or the code with which the server refused the message. */
  status: number;
  voiceStatus: number;
  /** Made by the sender. Names the message for life, across resends and copies. */
  clientMsgNo: string;
  /** Bits of MessageSetting. */
  setting: number;
  /** Hidden from every list: deleted here, or not meant for this user. */
  isDeleted: boolean;
  viewed: boolean;
  viewedAt: number;
  expireTime: number;
  expireTimestamp: number;
  /** What the message search looks at. */
  searchableWord: string;
}

/** More than the place of any message that has a number. */
export const WAITING = 1e15;

export const MessageStatus = {
  sending: 0,
  sent: 1,
  /** It can be sent again. */
  failed: 2,
  /** One has blocked the other, or the receiver doesn't take messages from such people. */
  refusedByReceiver: 4,
  againstRules: 6,
  /** A stranger gets one message until the receiver follows back or answers. */
  oneUntilFollowed: 11,
} as const;

export interface MessageExtraRecord {
  messageId: string;
  channelId: string;
  channelType: number;
  readed: boolean;
  readedCount: number;
  unreadCount: number;
  revoke: boolean;
  /** For a picture that burns, '1' once seen; for a swapped picture, the other picture's message id. */
  revoker: string;
  extraVersion: number;
  isMutualDeleted: boolean;
  /** JSON of the edited content. */
  contentEdit: string;
  editedAt: number;
  needUpload: number;
  isPinned: boolean;
}

/** A picture was seen that burns, or swapped for another one. */
export const isSpent = ({ extra }: { extra: Pick<MessageExtraRecord, 'revoker'> }): boolean =>
  extra.revoker !== '';

/** What changed in the server's side of a message; the rest stays. */
export type ExtraChange = Pick<MessageExtraRecord, 'messageId'> & Partial<MessageExtraRecord>;

export interface ReactionRecord {
  channelId: string;
  channelType: number;
  messageId: string;
  uid: string;
  name: string;
  isDeleted: boolean;
  seq: number;
  emoji: string;
  createdAt: string;
}

export interface ConversationRecord {
  channelId: string;
  channelType: number;
  lastClientMsgNo: string;
  lastMsgTimestamp: number;
  lastMsgSeq: number;
  unreadCount: number;
  /** Set for a channel inside another one. */
  parentChannelId: string;
  parentChannelType: number;
  isDeleted: boolean;
  /**
   * `uncounted`: so many unread messages, among those up to the number `uncountedTo`, were taken back or read
   * elsewhere while the phone was away. They no longer count, and which they are is still to be told.
   */
  extra: JsonMap | null;
  version: number;
}

/** A row of the conversation list. */
export interface ConversationItem extends ConversationRecord {
  /** Empty but for its id and type while nothing is known of the channel. */
  channel: ChannelRecord;
  lastMessage?: MessageRecord;
}

export interface ChannelRecord {
  channelId: string;
  channelType: number;
  channelName: string;
  /** The user's own name for the channel. */
  channelRemark: string;
  avatar: string;
  avatarCacheKey: string;
  username: string;
  top: boolean;
  mute: boolean;
  forbidden: boolean;
  invite: boolean;
  status: number;
  isDeleted: boolean;
  follow: number;
  showNick: boolean;
  version: number;
  online: boolean;
  lastOffline: number;
  deviceFlag: number;
  receipt: boolean;
  robot: boolean;
  category: string;
  parentChannelId: string;
  parentChannelType: number;
  createdAt: string;
  updatedAt: string;
  /** What the server says of the channel. */
  remoteExtra: JsonMap | null;
  /** What this phone keeps with the channel: a draft, whether the conversation is hidden. */
  extra: JsonMap | null;
}

/** What changed in a channel; the rest stays. */
export type ChannelChange = ChannelKey & Partial<ChannelRecord>;

/** What the user has written and nobody has yet: messages on their way, and drafts. */
export interface UnsentChats {
  messages: MessageRecord[];
  drafts: ChannelChange[];
}

export interface ChannelMemberRecord {
  memberUid: string;
  memberName: string;
  memberAvatar: string;
}

export const ChannelType = { person: 1, group: 2, community: 4, communityTopic: 5 } as const;

export interface ChannelKey {
  channelId: string;
  channelType: number;
}

export const isSameChannel = (a: ChannelKey, b: ChannelKey): boolean =>
  a.channelId === b.channelId && a.channelType === b.channelType;

/** Up to where a sync has brought a conversation. */
export interface ConversationEnd extends ChannelKey {
  lastMsgSeq: number;
}

export interface MessageSearchHit {
  channel: ChannelRecord;
  /**
   * The text of the matching message. Empty if there are several or, for a group with a matching name, none.
   */
  searchableWord: string;
  /** The newest matching message. Empty if only the group's name matches. */
  clientMsgNo: string;
}
