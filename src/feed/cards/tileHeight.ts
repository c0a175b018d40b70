import type { PostStore } from '../store/PostStore';
import { coverHeight, coverOf } from './postCover';
import { textWidth } from './textFit';

/** The parts of a tile as its style sheet draws them, in design units. */
const TEXT_COVER = 240;
const PADDING = 8;
const GAP = 6;
const LINE = 16;
const FOLLOWED = 11;
const CAPTION = { width: 164, size: 11.5, line: 16 };

/** How high a `WaterfallItem` is, known before it is drawn; 0 when the post is hidden. */
export function tileHeight(posts: PostStore, postId: number): number {
  const entry = posts.entry(postId);
  if (!entry) return 0;
  const { post, forward } = entry;
  if (posts.visibility(postId) !== 'ok') return 0;
  const relation = posts.people.get(post.authorId);
  const cover = coverOf(post, relation.isSelf);
  const rows = [
    relation.isFollowing && FOLLOWED,
    forward && LINE,
    cover && post.content && captionHeight(post.content),
    LINE,
  ].filter((row) => typeof row === 'number');
  const panel = rows.reduce((sum, row) => sum + row + GAP, 2 * PADDING - GAP);
  return (cover ? coverHeight(cover) : TEXT_COVER) + panel;
}

/** One line where the text fits, else two. */
function captionHeight(text: string): number {
  const isWide = textWidth(text) > CAPTION.width / CAPTION.size;
  return isWide ? 2 * CAPTION.line : CAPTION.line;
}
