import { create } from '@bufbuild/protobuf';
import { SnsRelation } from '@/api/client/sns';
import { type GetDetailReply, GetDetailReplySchema, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { PostStore } from './PostStore';

/** Opens a post's page, at a comment if one is named. The id is the post's own, not that of a forward. */
export function openPostPage(postId: number, type: PostType, commentId = 0) {
  const route = type === PostType.VIDEO ? '/community_post_video' : '/community_post_image';
  return openNamedRoute(route, { postId, ...(commentId && { commentId }) });
}

/** False when the server refused; the user has been told. */
export async function followAuthor(posts: PostStore, userId: number): Promise<boolean> {
  const follows = await SnsRelation.follow(userId);
  if (follows) posts.syncAuthorFollow(true, userId);
  return follows;
}

/** The record that pages outside of this store take as an argument. */
function buildPostDetailRecord(posts: PostStore, postId: number): GetDetailReply {
  const { authorId = 0, ...post } = posts.post(postId) ?? {};
  const { isFollowing, isFollower } = posts.relationTo(authorId);
  const author = posts.author(authorId);
  return create(GetDetailReplySchema, { ...post, sourceId: postId, author, isFollowing, isFollower });
}

export function sharePost(posts: PostStore, postId: number) {
  const postInfo = buildPostDetailRecord(posts, postId);
  return openNamedRoute('/community_post_share', { postId, postInfo });
}
