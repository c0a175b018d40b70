import { untracked } from 'mobx';
import type { PostStore } from '../store/PostStore';
import { checkPostVisibility } from '../store/permissions';
import { coverHeight, coverOf } from './postCover';
import { textLines } from './textLines';

/** The parts of a tile as its style sheet draws them, in design units. */
const TEXT_COVER = 240;
const PADDING = 8;
const GAP = 6;
const LINE = 16;
const FOLLOWED = 11;
const TEXT_LINE = 16;

/**
 * How high a `WaterfallItem` is, known before it is drawn; 0 when the post is hidden. Observers hear when the user
 * follows its author or no longer does, not when somebody likes it.
 */
export function tileHeight(posts: PostStore, postId: number): number {
  const entry = untracked(() => posts.entry(postId));
  if (!entry) return 0;
  const { post, forward } = entry;
  const relation = posts.relationTo(post.authorId);
  if (checkPostVisibility(post, relation) !== 'ok') return 0;
  const cover = coverOf(post);
  const rows = [
    relation.isFollowing && FOLLOWED,
    forward && LINE,
    cover && post.content && textLines(post.content) * TEXT_LINE,
    LINE,
  ].filter((row) => typeof row === 'number');
  const panel = rows.reduce((sum, row) => sum + row + GAP, 2 * PADDING - GAP);
  return (cover ? coverHeight(cover) : TEXT_COVER) + panel;
}
