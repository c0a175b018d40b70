/**
 * The kinds of unsent data: drafts, and changes that the server hasn't received yet. Unsent data stays on the
 * phone until its user logs in again, even if others use the phone in the meantime, because families share
 * phones. The names are stored on phones and can't change.
 */
const kinds = [
  'choices',
  'submissions',
  'unfinished_chats',
  'voice',
  'open_order',
  'post_drafts',
  'comment_draft',
  'place_draft',
  'album_photos',
  'profile_draft',
  'bio_text',
  'reply_text',
  'report_text',
] as const;

export type UnsentKind = (typeof kinds)[number];

/**
 * The storage key of unsent data: the user id and the kind. If a kind can have several entries, such as
 * comment drafts, the key also contains an id, for example the id of the post.
 */
export type UnsentKey = `${number}_${UnsentKind}` | `${number}_${UnsentKind}_${string}`;

const unsentKeyPattern = new RegExp(`^\\d+_(${kinds.join('|')})(_.+)?$`);

export const isUnsentKey = (key: string) => unsentKeyPattern.test(key);
