/*
 * Describes five tables of the message database for the code that reads and writes them. Each
 * `Columns` object ties a table name to the fields of one record type and gives every field a
 * value. The two SQL fragments are conditions to put into queries, and their placeholders need
 * matching arguments.
 */
import { Columns } from './Columns';
import type {
  ChannelRecord,
  ConversationRecord,
  MessageExtraRecord,
  MessageRow,
  ReactionRecord,
} from './records';

/**
 * Needs two arguments in this order: the channel id, then the channel type.
 */
export const IN_CHANNEL = 'channel_id = ? AND channel_type = ?';
/** Takes a JSON array as one argument, so that lists of all lengths use the same prepared statement. */
export const IN_LIST = 'IN (SELECT value FROM json_each(?))';

/**
 * Whether a message was recalled, edited or pinned isn't in this table but in `message_extra`.
 */
export const messageColumns = new Columns<MessageRow>('message', {
  clientSeq: 0,
  messageId: '',
  messageSeq: 0,
  orderSeq: 0,
  timestamp: 0,
  fromUid: '',
  channelId: '',
  channelType: 1,
  topicId: '',
  type: 0,
  content: '',
  status: 0,
  voiceStatus: 0,
  clientMsgNo: '',
  setting: 0,
  isDeleted: false,
  viewed: false,
  viewedAt: 0,
  expireTime: 0,
  expireTimestamp: 0,
  searchableWord: '',
});

/**
 * Repeats the message's id and chat. Here `channelType` is 0, while it is 1 for messages,
 * conversations and channels.
 */
export const extraColumns = new Columns<MessageExtraRecord>('message_extra', {
  messageId: '',
  channelId: '',
  channelType: 0,
  readed: false,
  readedCount: 0,
  unreadCount: 0,
  revoke: false,
  revoker: '',
  extraVersion: 0,
  isMutualDeleted: false,
  contentEdit: '',
  editedAt: 0,
  needUpload: 0,
  isPinned: false,
});

export const reactionColumns = new Columns<ReactionRecord>('message_reaction', {
  channelId: '',
  channelType: 0,
  messageId: '',
  uid: '',
  name: '',
  isDeleted: false,
  seq: 0,
  emoji: '',
  createdAt: '',
});

/**
 * `extra` is null or holds the `uncounted` and `uncountedTo` that `mergeUnreadCount` computes. It
 * must be stored together with `unreadCount`, since `subtractRecalled` needs both.
 */
export const conversationColumns = new Columns<ConversationRecord>('conversation', {
  channelId: '',
  channelType: 1,
  lastClientMsgNo: '',
  lastMsgTimestamp: 0,
  lastMsgSeq: 0,
  unreadCount: 0,
  parentChannelId: '',
  parentChannelType: 0,
  isDeleted: false,
  extra: null,
  version: 0,
});

export const channelColumns = new Columns<ChannelRecord>('channel', {
  channelId: '',
  channelType: 1,
  channelName: '',
  channelRemark: '',
  avatar: '',
  avatarCacheKey: '',
  username: '',
  top: false,
  mute: false,
  forbidden: false,
  invite: false,
  status: 1,
  isDeleted: false,
  follow: 0,
  showNick: false,
  version: 0,
  online: false,
  lastOffline: 0,
  deviceFlag: 0,
  receipt: false,
  robot: false,
  category: '',
  parentChannelId: '',
  parentChannelType: 0,
  createdAt: '',
  updatedAt: '',
  remoteExtra: null,
  extra: null,
});
