export default /* sql */ `
-- Up to which number the syncs have brought each conversation, in place of unanswered_sync. What a phone had before it
-- kept this is whole from its oldest message on, up to the first gap,
-- but for one whose first sync wasn't stored to its end.
CREATE TABLE synced AS SELECT channel_id, channel_type, min(message_seq) AS message_seq
  FROM message WHERE message_seq > 0 AND NOT EXISTS (SELECT 1 FROM unanswered_sync WHERE sync_key = '')
  GROUP BY channel_id, channel_type;

CREATE UNIQUE INDEX synced_channel ON synced (channel_id, channel_type)
`;
