/*
 * Adds a post to the footprints under the kind 'post', as a copy of a few fields and one picture:
 * the cover of a video or else the first photo.
 */
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { addFootprint } from '@/app/stores/footprints';
import type { Post } from './Post';

export function saveBrowsingHistory(services: Services, post: Post): Promise<void> {
  const { postId, authorId, type, content, images, video, likeCount } = post;
  // A post without a cover or photo gets an empty string, so `image` is never undefined.
  const image = (type === PostType.VIDEO ? video?.coverUrl : images[0]?.url) ?? '';
  return addFootprint(services, 'post', {
    post_id: postId,
    user_id: authorId,
    type,
    content,
    image,
    like_count: likeCount,
  });
}
