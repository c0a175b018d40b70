import type { PostStore } from '../store/PostStore';
import { coverHeight, coverOf } from './postCover';
import { textWidth } from './textFit';

// These sizes are in units of 1/375 of the screen width. They must match the style sheets of `WaterfallItem`
// and `TextCover`.
const TEXT_COVER_HEIGHT = 240;
const PADDING = 8;
const ROW_GAP = 6;
const ROW_HEIGHT = 16;
const FOLLOWED_ROW_HEIGHT = 11;
const CAPTION = { width: 164, fontSize: 11.5, lineHeight: 16 };

/** Calculates the height of a `WaterfallItem` before it is rendered. Returns 0 for hidden posts. */
export function tileHeight(posts: PostStore, postId: number): number {
  const entry = posts.entry(postId);
  if (!entry || posts.visibility(postId) !== 'ok') return 0;
  const { post, forward } = entry;
  const { isSelf, isFollowing } = posts.people.get(post.authorId);
  const picture = coverOf(post, isSelf);
  const authorRow = ROW_HEIGHT;
  const rows = [authorRow];
  if (isFollowing) rows.push(FOLLOWED_ROW_HEIGHT);
  if (forward) rows.push(ROW_HEIGHT);
  if (picture && post.content) rows.push(captionHeight(post.content));
  const rowsHeight = rows.reduce((sum, height) => sum + height) + (rows.length - 1) * ROW_GAP;
  const upperHeight = picture ? coverHeight(picture) : TEXT_COVER_HEIGHT;
  return upperHeight + 2 * PADDING + rowsHeight;
}

function captionHeight(text: string): number {
  const needsTwoLines = textWidth(text) > CAPTION.width / CAPTION.fontSize;
  return needsTwoLines ? 2 * CAPTION.lineHeight : CAPTION.lineHeight;
}
