import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';

/**
 * Opens a post, and scrolls to a comment if there is a `commentId`. For a forwarded post, pass the id of the
 * original post.
 */
export function openPostPage(postId: number, type: PostType, commentId = 0) {
  const route = type === PostType.VIDEO ? '/community_post_video' : '/community_post_image';
  return openNamedRoute(route, { postId, ...(commentId && { commentId }) });
}

/** Reloads the post and its comments if the post's page is open. */
export function refreshOpenPostPage(postId: number): void {
  const page = navigator.openLayers.find(
    ({ name, props }) =>
      (name === '/community_post_image' || name === '/community_post_video') && props.postId === postId,
  );
  page?.reopen({ postId });
}

/** Opens the share sheet. Its code is loaded on demand. */
export const sharePost = (postId: number): Promise<void> =>
  navigator.loadThenOpen(
    () => import('../share/openPostShare'),
    ({ openPostShare }) => openPostShare(postId),
  );
