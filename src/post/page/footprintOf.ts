/*
 * Reduces a post to its entry in the browsing history, with a video's cover or the first image as
 * the picture, or else an empty string.
 */
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Footprint } from '@/app/stores/footprints';
import type { Post } from '@/feed/store/Post';

export function footprintOf(post: Post): Footprint<'post'> {
  const { postId, authorId, type, content, images, video, likeCount } = post;
  const image = (type === PostType.VIDEO ? video?.coverUrl : images[0]?.url) ?? '';
  return { post_id: postId, user_id: authorId, type, content, image, like_count: likeCount };
}
