import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { notFound, permissionDenied } from '../gateway/errors';
import { hasEnded, isReachable } from '../people/personCard';
import type { Stores } from '../stores';
import { type Comment, isThere, type Post } from './posts';

/** The post whose texts, pictures, likes and comments count: a forward shows somebody else's. */
export function sourceOf({ posts }: Stores, post: Post): Post | undefined {
  return post.sourceId ? posts.all.get(post.sourceId) : post;
}

/** Whether a post may reach somebody at all. Clients hide too, but what never leaves can't be dug out. */
export function maySee(backend: Stores, viewer: number, post: Post): boolean {
  const { users, relations } = backend;
  const author = users.get(post.author);
  if (!author || !isThere(post)) return false;
  if (post.sourceId) {
    const source = sourceOf(backend, post);
    if (!source || !maySee(backend, viewer, source)) return false;
    // Whom its author blocks no longer shows it around.
    if (relations.eitherBlocks(post.author, source.author)) return false;
  }
  if (post.author === viewer) return true;
  if (post.status !== PostStatus.NORMAL || !isReachable(backend, author)) return false;
  if (relations.eitherBlocks(viewer, post.author)) return false;
  switch (post.visible) {
    case PostVisible.PUBLIC:
      return true;
    case PostVisible.ONLY_FOLLOWERS:
      return relations.follows.has(viewer, post.author);
    default:
      return false;
  }
}

/** What somebody means by an id: the post itself, or the source of a forward. None when he may not see it. */
export function seenPost(backend: Stores, viewer: number, postId: number): Post | undefined {
  const post = backend.posts.all.get(postId);
  const source = post && sourceOf(backend, post);
  return source && maySee(backend, viewer, source) ? source : undefined;
}

/** The same for what can't be done without the post. */
export function findPost(backend: Stores, viewer: number, postId: number): Post {
  const post = seenPost(backend, viewer, postId);
  if (!post) throw notFound('该动态已删除或不可见', 'This post is no longer available');
  return post;
}

/** The same for whoever hands it on: what an author shows to some doesn't reach others through them. */
export function findSharable(backend: Stores, viewer: number, postId: number): Post {
  const post = findPost(backend, viewer, postId);
  if (post.visible !== PostVisible.PUBLIC)
    throw permissionDenied('该动态未公开，不能分享', 'Only public posts can be shared');
  return post;
}

/** Whether nothing but its author's setting keeps a post from somebody: he may know that much. */
export const isKeptFrom = (backend: Stores, viewer: number, post: Post): boolean =>
  !maySee(backend, viewer, post) && maySee(backend, viewer, { ...post, visible: PostVisible.PUBLIC });

/** Whether somebody still hears of what another has said and done: not once he has left, or one blocks the other. */
export function isInSight({ users, relations }: Stores, viewer: number, userId: number): boolean {
  const user = users.get(userId);
  return user !== undefined && !hasEnded(user) && !relations.eitherBlocks(viewer, userId);
}

/**
 * The comments that somebody finds under a post. Answers go with the comment under which they stand. Whom the post's
 * author blocks is heard by nobody there: the author doesn't see what he said, and couldn't delete it.
 */
export function shownComments(backend: Stores, viewer: number, postId: number): Comment[] {
  const readers = [viewer, backend.posts.all.get(postId)!.author];
  const shown = backend.posts
    .commentsOf(postId)
    .filter(({ author }) => readers.every((reader) => isInSight(backend, reader, author)));
  const ids = new Set(shown.map(({ id }) => id));
  return shown.filter(({ threadId }) => threadId === 0 || ids.has(threadId));
}

export function mayComment({ relations }: Stores, viewer: number, post: Post): boolean {
  if (post.author === viewer) return true;
  switch (post.replyPerm) {
    case PostReplyPerm.FOR_SELF:
      return false;
    case PostReplyPerm.FOR_FOLLOWER:
      return relations.follows.has(viewer, post.author);
    case PostReplyPerm.FOR_FOLLOWING:
      return relations.follows.has(post.author, viewer);
    default:
      return true;
  }
}
