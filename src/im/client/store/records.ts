import type { MessageContent } from '@/im/contents';
import type { JsonMap } from '@/im/contents/json';

/** A message with data from other tables. Records are immutable: a change creates a new one. */
export interface MessageRecord extends MessageRow {
  /** A combination of `MessageFlag` values. The flags aren't stored in the database. */
  flags: number;
  /** The decoded payload. */
  body: MessageContent;
  /** Changes since the message was sent, such as a recall. Empty if the server has reported none. */
  extra: MessageExtraRecord;
  reactions: readonly ReactionRecord[];
  /** The sender of a group message. */
  member?: ChannelMemberRecord;
  /**
   * The quoted message from this phone's database. The copy in the payload can't be trusted, because the
   * sender of the reply has written it.
   */
  quoted?: MessageRecord;
}

/** Each field is named after its column: `clientMsgNo` is stored in `client_msg_no`. */
export interface MessageRow {
  /** The row id, or 0 if the message isn't stored. */
  clientSeq: number;
  /** The server's 64-bit id as a string. Empty until the server has accepted the message. */
  messageId: string;
  /** The message's sequence number in its channel, or 0 until the server has accepted the message. */
  messageSeq: number;
  /**
   * The message's position in its chat: `orderSeqOf(messageSeq)`. Messages that are being sent come last,
   * because their positions start at `MIN_SENDING_ORDER_SEQ`. When a message fails, it moves to the position
   * before the messages that are still being sent.
   */
  orderSeq: number;
  /** In seconds since 1970. */
  timestamp: number;
  fromUid: string;
  /** In a private chat, the other user's uid. */
  channelId: string;
  channelType: number;
  topicId: string;
  /** The type of the content, or 97 if the payload can't be read. */
  type: number;
  /** The payload as a JSON string. */
  content: string;
  /** A `MessageStatus`, or the code with which the server refused the message. */
  status: number;
  voiceStatus: number;
  /** The id that the sender's app has given the message. It stays the same when the message is sent again. */
  clientMsgNo: string;
  /** A combination of `MessageSetting` values. */
  setting: number;
  /** True if the user has deleted the message or isn't allowed to see it. */
  isDeleted: boolean;
  viewed: boolean;
  viewedAt: number;
  expireTime: number;
  expireTimestamp: number;
  /** The searchable text of the message. */
  searchableWord: string;
}

/**
 * The distance between the positions of two messages with consecutive sequence numbers. Messages without a
 * sequence number get positions in between.
 */
export const ORDER_SEQ_STEP = 1000;

export const orderSeqOf = (messageSeq: number): number => messageSeq * ORDER_SEQ_STEP;

/** The lowest `orderSeq` of messages that are being sent. All other messages have a lower one. */
export const MIN_SENDING_ORDER_SEQ = 1e15;

export const MessageStatus = {
  sending: 0,
  sent: 1,
  /** The user can send the message again. */
  failed: 2,
  /** One of the two users has blocked the other, or the receiver doesn't accept messages from this sender. */
  refusedByReceiver: 4,
  againstRules: 6,
  /** Users can send a stranger only one message, until the stranger replies or follows them. */
  strangerLimitReached: 11,
} as const;

export interface MessageExtraRecord {
  messageId: string;
  channelId: string;
  channelType: number;
  readed: boolean;
  readedCount: number;
  unreadCount: number;
  revoke: boolean;
  /**
   * For an opened snap (a picture that can be viewed only once), the value is `OPENED_SNAP`. For a swapped
   * picture, it is the message id of the picture that was sent in return.
   */
  revoker: string;
  extraVersion: number;
  isMutualDeleted: boolean;
  /** The edited content as a JSON string. */
  contentEdit: string;
  editedAt: number;
  needUpload: number;
  isPinned: boolean;
}

/** The `revoker` of an opened snap (a picture that can be viewed only once). */
export const OPENED_SNAP = '1';

/**
 * True for opened snaps (pictures that can be viewed only once), and for pictures that were swapped for
 * another one.
 */
export const isOpened = ({ extra }: { extra: Pick<MessageExtraRecord, 'revoker'> }): boolean =>
  extra.revoker !== '';

/** Changed fields of a `MessageExtraRecord`. Missing fields keep their values. */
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
  /** The community's id, if the channel is a topic of a community. */
  parentChannelId: string;
  parentChannelType: number;
  isDeleted: boolean;
  extra: UncountedMessages | null;
  version: number;
}

/**
 * Messages that the server no longer counts as unread, because they were recalled or read on another device
 * while the phone was offline. The phone doesn't know yet which messages they are. See `unreadCount.ts`.
 */
interface UncountedMessages {
  uncounted: number;
  /** The highest possible `messageSeq` of an uncounted message. */
  uncountedTo: number;
}

/** A conversation with everything that a row of the chat list shows. */
export interface ConversationItem extends ConversationRecord {
  /** If the phone has no data about the channel, all fields except its id and type are empty. */
  channel: ChannelRecord;
  lastMessage?: MessageRecord;
}

export interface ChannelRecord {
  channelId: string;
  channelType: number;
  channelName: string;
  /** The name that the user has given the channel. */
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
  /** Additional data from the server. */
  remoteExtra: JsonMap | null;
  /** Data that exists only on this phone, such as the chat's draft. */
  extra: JsonMap | null;
}

/** Changed fields of a channel. Missing fields keep their values. */
export type ChannelChange = ChannelKey & Partial<ChannelRecord>;

/** The user's unsent messages and drafts, which exist only on this phone. */
export interface UnsentChats {
  messages: MessageRecord[];
  drafts: ChannelChange[];
}

interface ChannelMemberRecord {
  memberUid: string;
  memberName: string;
  memberAvatar: string;
}

export const ChannelType = { person: 1, group: 2, community: 4, communityTopic: 5 } as const;

export interface ChannelKey {
  channelId: string;
  channelType: number;
}

/**
 * Returns the community to which a topic belongs. The topic's channel id consists of the community's id, "@"
 * and the topic's own id. Other channels have no parent.
 */
export function parentOf({ channelId, channelType }: ChannelKey) {
  if (channelType !== ChannelType.communityTopic || !channelId.includes('@')) return {};
  return { parentChannelId: channelId.split('@')[0]!, parentChannelType: ChannelType.community };
}

export const isSameChannel = (a: ChannelKey, b: ChannelKey): boolean =>
  a.channelId === b.channelId && a.channelType === b.channelType;

/** A chat, and the sequence number of its last message according to a sync reply. */
export interface ConversationEnd extends ChannelKey {
  lastMsgSeq: number;
}

/** A changed message, and its conversation if this is the conversation's last message. */
export interface MessageChange {
  message: MessageRecord;
  conversation?: ConversationItem;
}

/** Changed messages, and the conversations whose last message is one of them. */
export interface MessageChanges {
  messages: MessageRecord[];
  conversations: ConversationItem[];
}

export interface MessageSearchHit {
  channel: ChannelRecord;
  /**
   * The text of the matching message. Empty if several messages match, or if only the group's name matches.
   */
  searchableWord: string;
  /** The `clientMsgNo` of the newest matching message. Empty if only the group's name matches. */
  clientMsgNo: string;
}
