/**
 * Whatever somebody begins and the phone keeps until it is done: forms, posts, comments, and what the server must still
 * hear. It waits here until he returns, whoever uses the phone meanwhile: couples and families share one. The names are
 * a stored format.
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

/** The account, the kind, and where there are several of that, which. */
export type UnsentKey = `${number}_${UnsentKind}` | `${number}_${UnsentKind}_${string}`;

const unsentKeyPattern = new RegExp(`^\\d+_(${kinds.join('|')})(_.+)?$`);

export const isUnsentKey = (key: string) => unsentKeyPattern.test(key);
