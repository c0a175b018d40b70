export default /* sql */ `
-- Up to which number the conversation syncs have brought each chat, in place of unanswered_sync.
CREATE TABLE synced (
  channel_id TEXT NOT NULL,
  channel_type INTEGER NOT NULL,
  message_seq INTEGER NOT NULL,
  PRIMARY KEY (channel_id, channel_type)
)
`;
