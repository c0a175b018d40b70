import { create } from '@bufbuild/protobuf';
import { type GetDetailReply, GetDetailReplySchema, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { PostStore } from './PostStore';

/** Opens a post's page, at a comment if one is named. The id is the post's own, not that of a forward. */
export function openPostPage(postId: number, type: PostType, commentId = 0) {
  const route = type === PostType.VIDEO ? '/community_post_video' : '/community_post_image';
  return openNamedRoute(route, { postId, ...(commentId && { commentId }) });
}

/** The record that pages outside of this store take as an argument. */
function buildPostDetailRecord(posts: PostStore, postId: number): GetDetailReply {
  const { authorId = 0, ...post } = posts.post(postId) ?? {};
  const author = posts.people.of(authorId);
  const { isFollowing, isFollower } = author;
  return create(GetDetailReplySchema, { ...post, sourceId: postId, author, isFollowing, isFollower });
}

export function sharePost(posts: PostStore, postId: number) {
  const postInfo = buildPostDetailRecord(posts, postId);
  return openNamedRoute('/community_post_share', { postId, postInfo });
}
