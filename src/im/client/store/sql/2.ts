export default /* sql */ `
-- What the conversation sync was asked for and hasn't answered yet: one row, or none.
CREATE TABLE unanswered_sync (sync_key TEXT NOT NULL)
`;
