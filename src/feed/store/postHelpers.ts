import { create } from '@bufbuild/protobuf';
import { SnsRelation } from '@/api/client/sns';
import { type GetDetailReply, GetDetailReplySchema, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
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

/**
 * How far away a place is, such as "2.50km"; nothing beyond 10,000 km unless asked for, and nothing while one of the
 * two positions is unknown.
 */
export function formatDistanceFromMe(
  store: KeyValueStore,
  latitude: number,
  longitude: number,
  { showFar = false } = {},
): string {
  const me: Coordinates = [store.getDouble('location_latitude'), store.getDouble('location_longtitude')];
  if (isUnknown(me) || isUnknown([latitude, longitude])) return '';
  const kilometres = distanceBetweenMeters(me, [latitude, longitude]) / 1000;
  return kilometres > 10_000 && !showFar ? '' : `${kilometres.toFixed(2)}km`;
}

/** Latitude and longitude in degrees. */
type Coordinates = readonly [number, number];

const isUnknown = ([latitude, longitude]: Coordinates) => latitude === 0 && longitude === 0;

const EARTH_RADIUS = 6_378_137;

export function distanceBetweenMeters([lat1, lng1]: Coordinates, [lat2, lng2]: Coordinates): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const half = (from: number, to: number) => Math.sin(radians(to - from) / 2) ** 2;
  const a = half(lat1, lat2) + Math.cos(radians(lat1)) * Math.cos(radians(lat2)) * half(lng1, lng2);
  return 2 * EARTH_RADIUS * Math.asin(Math.sqrt(a));
}
