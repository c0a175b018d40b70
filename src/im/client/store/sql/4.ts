/**
 * Creates a table whose primary key allows one JSON text per channel id and type.
 */
export default /* sql */ `
-- The messages of each chat from the first sync, as JSON, until they are stored in the message table.
CREATE TABLE packed_history (
  channel_id TEXT NOT NULL,
  channel_type INTEGER NOT NULL,
  messages TEXT NOT NULL,
  PRIMARY KEY (channel_id, channel_type)
)
`;
