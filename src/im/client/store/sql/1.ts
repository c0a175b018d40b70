/**
 * Provides the SQL that creates the chat database's tables and indexes, as one string for
 * `migrate` to parse. No foreign keys link the tables: `message_id` ties changes and reactions to
 * a message, while `channel_id` and `channel_type` together identify a chat. `migrate` cuts each
 * line at `--` and then splits the script at semicolons, so string literals here must contain
 * neither. It looks up existing tables by name only, so a column added to a CREATE TABLE here
 * wouldn't reach existing databases: that takes ALTER TABLE with ADD COLUMN. Indexes are compared
 * by definition, so an edited one is rebuilt unless another script redefines it later.
 */
export default /* sql */ `
-- The tables follow the IM protocol. The app doesn't use all of their columns: tables.ts lists those that it
-- uses, and records.ts explains them in detail.
--
-- Times are in seconds since 1970. The channel_type is 1 for a private chat, 2 for a group, 4 for a community
-- and 5 for a topic of a community.

CREATE TABLE message (
  -- The row id. It numbers the messages of all chats in the order in which this phone has stored them.
  client_seq INTEGER PRIMARY KEY,
  -- The server's id.
  message_id TEXT NOT NULL DEFAULT '',
  -- The server's number for the message in its chat: 1, 2, 3 and so on. 0 until the server has accepted it.
  message_seq INTEGER NOT NULL DEFAULT 0,
  -- The position in the chat. Unlike message_seq, it also exists for unsent messages.
  order_seq INTEGER NOT NULL DEFAULT 0,
  timestamp INTEGER NOT NULL DEFAULT 0,
  from_uid TEXT NOT NULL DEFAULT '',
  channel_id TEXT NOT NULL DEFAULT '',
  channel_type INTEGER NOT NULL DEFAULT 1,
  topic_id TEXT NOT NULL DEFAULT '',
  type INTEGER NOT NULL DEFAULT 0,
  content TEXT NOT NULL DEFAULT '',
  -- 0: being sent, 1: sent, 2: failed. Other values are the server's reason for refusing the message.
  status INTEGER NOT NULL DEFAULT 0,
  voice_status INTEGER NOT NULL DEFAULT 0,
  -- The id from the sender's app.
  client_msg_no TEXT NOT NULL DEFAULT '',
  setting INTEGER NOT NULL DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0,
  viewed INTEGER NOT NULL DEFAULT 0,
  viewed_at INTEGER NOT NULL DEFAULT 0,
  expire_time INTEGER NOT NULL DEFAULT 0,
  expire_timestamp INTEGER NOT NULL DEFAULT 0,
  flame INTEGER NOT NULL DEFAULT 0,
  flame_second INTEGER NOT NULL DEFAULT 0,
  searchable_word TEXT NOT NULL DEFAULT '',
  extra TEXT NOT NULL DEFAULT '',
  created_at TEXT NOT NULL DEFAULT '',
  updated_at TEXT NOT NULL DEFAULT ''
);

-- Prevents duplicates of a message.
CREATE UNIQUE INDEX message_client_msg_no ON message (client_msg_no);

-- Finds a page of a chat without reading deleted messages.
CREATE INDEX message_order ON message (channel_id, channel_type, is_deleted, order_seq);

-- Finds gaps in the stored messages of a channel, and the last message.
CREATE INDEX message_sequence ON message (channel_id, channel_type, message_seq);

-- Finds messages that are being sent.
CREATE INDEX message_sending ON message (status) WHERE status = 0;

CREATE INDEX message_server_id ON message (message_id);

-- Changes to messages after they were sent, such as recalls (revoke).
CREATE TABLE message_extra (
  message_id TEXT PRIMARY KEY NOT NULL,
  channel_id TEXT NOT NULL DEFAULT '',
  channel_type INTEGER NOT NULL DEFAULT 0,
  readed INTEGER NOT NULL DEFAULT 0,
  readed_count INTEGER NOT NULL DEFAULT 0,
  unread_count INTEGER NOT NULL DEFAULT 0,
  revoke INTEGER NOT NULL DEFAULT 0,
  revoker TEXT NOT NULL DEFAULT '',
  extra_version INTEGER NOT NULL DEFAULT 0,
  is_mutual_deleted INTEGER NOT NULL DEFAULT 0,
  content_edit TEXT NOT NULL DEFAULT '',
  edited_at INTEGER NOT NULL DEFAULT 0,
  need_upload INTEGER NOT NULL DEFAULT 0,
  is_pinned INTEGER NOT NULL DEFAULT 0
);

CREATE INDEX message_extra_version ON message_extra (channel_id, channel_type, extra_version);

CREATE TABLE message_reaction (
  channel_id TEXT NOT NULL DEFAULT '',
  channel_type INTEGER NOT NULL DEFAULT 0,
  message_id TEXT NOT NULL DEFAULT '',
  uid TEXT NOT NULL DEFAULT '',
  name TEXT NOT NULL DEFAULT '',
  is_deleted INTEGER NOT NULL DEFAULT 0,
  seq INTEGER NOT NULL DEFAULT 0,
  emoji TEXT NOT NULL DEFAULT '',
  created_at TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (message_id, uid, emoji)
);

-- One row for each chat in the chat list.
CREATE TABLE conversation (
  channel_id TEXT NOT NULL DEFAULT '',
  channel_type INTEGER NOT NULL DEFAULT 0,
  last_client_msg_no TEXT NOT NULL DEFAULT '',
  last_msg_timestamp INTEGER NOT NULL DEFAULT 0,
  last_msg_seq INTEGER NOT NULL DEFAULT 0,
  unread_count INTEGER NOT NULL DEFAULT 0,
  parent_channel_id TEXT NOT NULL DEFAULT '',
  parent_channel_type INTEGER NOT NULL DEFAULT 0,
  is_deleted INTEGER NOT NULL DEFAULT 0,
  extra TEXT NOT NULL DEFAULT '',
  version INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (channel_id, channel_type)
);

-- Not used.
CREATE TABLE conversation_extra (
  channel_id TEXT NOT NULL DEFAULT '',
  channel_type INTEGER NOT NULL DEFAULT 0,
  browse_to INTEGER NOT NULL DEFAULT 0,
  keep_message_seq INTEGER NOT NULL DEFAULT 0,
  keep_offset_y INTEGER NOT NULL DEFAULT 0,
  draft TEXT NOT NULL DEFAULT '',
  draft_updated_at INTEGER NOT NULL DEFAULT 0,
  version INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (channel_id, channel_type)
);

-- The names, pictures and settings of chats.
CREATE TABLE channel (
  channel_id TEXT NOT NULL DEFAULT '',
  channel_type INTEGER NOT NULL DEFAULT 0,
  channel_name TEXT NOT NULL DEFAULT '',
  channel_remark TEXT NOT NULL DEFAULT '',
  avatar TEXT NOT NULL DEFAULT '',
  avatar_cache_key TEXT NOT NULL DEFAULT '',
  username TEXT NOT NULL DEFAULT '',
  top INTEGER NOT NULL DEFAULT 0,
  save INTEGER NOT NULL DEFAULT 0,
  mute INTEGER NOT NULL DEFAULT 0,
  forbidden INTEGER NOT NULL DEFAULT 0,
  invite INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  is_deleted INTEGER NOT NULL DEFAULT 0,
  follow INTEGER NOT NULL DEFAULT 0,
  show_nick INTEGER NOT NULL DEFAULT 0,
  version INTEGER NOT NULL DEFAULT 0,
  online INTEGER NOT NULL DEFAULT 0,
  last_offline INTEGER NOT NULL DEFAULT 0,
  device_flag INTEGER NOT NULL DEFAULT 0,
  receipt INTEGER NOT NULL DEFAULT 0,
  robot INTEGER NOT NULL DEFAULT 0,
  category TEXT NOT NULL DEFAULT '',
  parent_channel_id TEXT NOT NULL DEFAULT '',
  parent_channel_type INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT '',
  updated_at TEXT NOT NULL DEFAULT '',
  remote_extra TEXT NOT NULL DEFAULT '',
  extra TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (channel_id, channel_type)
);

CREATE TABLE channel_members (
  channel_id TEXT NOT NULL DEFAULT '',
  channel_type INTEGER NOT NULL DEFAULT 0,
  member_uid TEXT NOT NULL DEFAULT '',
  member_name TEXT NOT NULL DEFAULT '',
  member_avatar TEXT NOT NULL DEFAULT '',
  member_avatar_cache_key TEXT NOT NULL DEFAULT '',
  member_remark TEXT NOT NULL DEFAULT '',
  member_invite_uid TEXT NOT NULL DEFAULT '',
  role INTEGER NOT NULL DEFAULT 0,
  status INTEGER NOT NULL DEFAULT 1,
  is_deleted INTEGER NOT NULL DEFAULT 0,
  robot INTEGER NOT NULL DEFAULT 0,
  forbidden_expiration_time INTEGER NOT NULL DEFAULT 0,
  version INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT '',
  updated_at TEXT NOT NULL DEFAULT '',
  extra TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (channel_id, channel_type, member_uid)
)
`;
