/**
 * Creates a table whose primary key allows one row per channel id and type.
 */
export default /* sql */ `
-- For each chat, the number of the last message that the phone got in a conversation sync.
CREATE TABLE synced (
  channel_id TEXT NOT NULL,
  channel_type INTEGER NOT NULL,
  message_seq INTEGER NOT NULL,
  PRIMARY KEY (channel_id, channel_type)
)
`;
