export default /* sql */ `
-- The messages that the first sync brought for each chat, as JSON, until they are stored in the message table.
CREATE TABLE packed_history (
  channel_id TEXT NOT NULL,
  channel_type INTEGER NOT NULL,
  messages TEXT NOT NULL,
  PRIMARY KEY (channel_id, channel_type)
)
`;
