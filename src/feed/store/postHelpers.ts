import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';

/** Opens a post's page, at a comment if one is named. The id is the post's own, not that of a forward. */
export function openPostPage(postId: number, type: PostType, commentId = 0) {
  const route = type === PostType.VIDEO ? '/community_post_video' : '/community_post_image';
  return openNamedRoute(route, { postId, ...(commentId && { commentId }) });
}

/** All ways in which a post can reach others. Chats and other apps come with the code behind it. */
export const sharePost = (postId: number): Promise<void> =>
  navigator.loadThenOpen(
    () => import('../share/openPostShare'),
    ({ openPostShare }) => openPostShare(postId),
  );
