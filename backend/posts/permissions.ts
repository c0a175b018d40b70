import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { notFound, permissionDenied } from '../gateway/errors';
import { isDeleted, isReachable } from '../people/userStatus';
import type { Stores } from '../stores';
import { type Comment, isAvailable, type Post } from './posts';

/**
 * If a post forwards another one, returns the original post, which has the content, likes and comments.
 * Otherwise, returns the post itself.
 */
export function sourceOf({ posts }: Stores, post: Post): Post | undefined {
  return post.sourceId ? posts.all.get(post.sourceId) : post;
}

/**
 * Whether a user may see a post. The app doesn't check permissions, so the server must filter all posts that
 * it sends.
 */
export function maySee(backend: Stores, viewer: number, post: Post): boolean {
  const { users, relations } = backend;
  const author = users.get(post.author);
  if (!author || !isAvailable(post)) return false;
  if (post.sourceId) {
    const source = sourceOf(backend, post);
    if (!source || !maySee(backend, viewer, source)) return false;
    // A post that forwards another one is hidden if one of the two authors has blocked the other.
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

/**
 * Finds a post by its id. If the post forwards another one, returns the original post. Returns undefined if
 * the viewer may not see the result.
 */
export function visiblePost(backend: Stores, viewer: number, postId: number): Post | undefined {
  const post = backend.posts.all.get(postId);
  const source = post && sourceOf(backend, post);
  return source && maySee(backend, viewer, source) ? source : undefined;
}

/** Like `visiblePost`, but throws an error if the viewer may not see the post. */
export function findPost(backend: Stores, viewer: number, postId: number): Post {
  const post = visiblePost(backend, viewer, postId);
  if (!post) throw notFound('该动态已删除或不可见', 'This post is no longer available');
  return post;
}

/** Like `findPost`, but throws an error if the post isn't public: sharing would show it to more people. */
export function findSharable(backend: Stores, viewer: number, postId: number): Post {
  const post = findPost(backend, viewer, postId);
  if (post.visible !== PostVisible.PUBLIC)
    throw permissionDenied('该动态未公开，不能分享', 'Only public posts can be shared');
  return post;
}

/**
 * Whether only the author's visibility setting hides the post. The app then explains to the viewer who can
 * see the post.
 */
export const isHiddenByVisibility = (backend: Stores, viewer: number, post: Post): boolean =>
  !maySee(backend, viewer, post) && maySee(backend, viewer, { ...post, visible: PostVisible.PUBLIC });

/**
 * Whether a user sees another user's comments and likes. Returns false if one of the two has blocked the
 * other, or if `userId` belongs to a deleted account.
 */
export function seesActivityOf({ users, relations }: Stores, viewer: number, userId: number): boolean {
  const user = users.get(userId);
  return user !== undefined && !isDeleted(user) && !relations.eitherBlocks(viewer, userId);
}

/**
 * The comments that a user sees below a post. Replies to a hidden comment
 * are hidden too. Comments by users whom the post's author has blocked are
 * hidden from everybody, because the author couldn't see and delete them.
 */
export function visibleComments(backend: Stores, viewer: number, postId: number): Comment[] {
  const readers = [viewer, backend.posts.all.getExisting(postId).author];
  const shown = backend.posts
    .commentsOf(postId)
    .filter(({ author }) => readers.every((reader) => seesActivityOf(backend, reader, author)));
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
