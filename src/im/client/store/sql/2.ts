/**
 * Adds a table with one required text column to the schema.
 */
export default /* sql */ `
-- No longer used: script 3 replaces this table.
CREATE TABLE unanswered_sync (sync_key TEXT NOT NULL)
`;
