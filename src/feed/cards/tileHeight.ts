import type { PostStore } from '../store/PostStore';
import { coverHeight, coverOf } from './postCover';
import { textWidth } from './textFit';

/** Heights in design units. They must match the style sheets of `WaterfallItem` and `TextCover`. */
const TEXT_COVER = 240;
const PADDING = 8;
const GAP = 6;
const ROW = 16;
const FOLLOWED_ROW = 11;
const CAPTION = { width: 164, fontSize: 11.5, lineHeight: 16 };

/** Calculates the height of a `WaterfallItem` before it is rendered. Hidden posts have the height 0. */
export function tileHeight(posts: PostStore, postId: number): number {
  const entry = posts.entry(postId);
  if (!entry) return 0;
  const { post, forward } = entry;
  if (posts.visibility(postId) !== 'ok') return 0;
  const { isSelf, isFollowing } = posts.people.get(post.authorId);
  const cover = coverOf(post, isSelf);
  const rows = [ROW];
  if (isFollowing) rows.push(FOLLOWED_ROW);
  if (forward) rows.push(ROW);
  if (cover && post.content) rows.push(captionHeight(post.content));
  const rowsHeight = rows.reduce((sum, row) => sum + row + GAP, -GAP);
  return (cover ? coverHeight(cover) : TEXT_COVER) + 2 * PADDING + rowsHeight;
}

function captionHeight(text: string): number {
  const needsTwoLines = textWidth(text) > CAPTION.width / CAPTION.fontSize;
  return needsTwoLines ? 2 * CAPTION.lineHeight : CAPTION.lineHeight;
}
