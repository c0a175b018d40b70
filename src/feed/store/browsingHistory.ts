import type { JsonObject } from '@bufbuild/protobuf';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import type { Post } from './Post';

/** A post that the user has opened, as the footprints page shows it. */
interface HistoryPost {
  postId: number;
  type: PostType;
  content: string;
  image: string;
  likeCount: number;
}

const KEPT = 100;

/** Newest first. */
async function readBrowsingHistory({ cache, currentUser }: Services): Promise<HistoryPost[]> {
  const records = await cache.readCachedList(currentUser.userKey('_history_post'));
  return (records ?? []).map((record) => fromJson(Object(record)));
}

export async function saveBrowsingHistory(services: Services, post: Post): Promise<void> {
  const { postId, type, content, images, video, likeCount } = post;
  const image = (type === PostType.VIDEO ? video?.coverUrl : images[0]?.url) ?? '';
  const others = (await readBrowsingHistory(services)).filter((other) => other.postId !== postId);
  const history = [{ postId, type, content, image, likeCount }, ...others].slice(0, KEPT);
  await services.cache.cacheReplyJson(services.currentUser.userKey('_history_post'), history.map(toJson));
}

const toJson = ({ postId, type, content, image, likeCount }: HistoryPost): JsonObject => ({
  post_id: postId,
  type,
  content,
  image,
  like_count: likeCount,
});

const fromJson = ({ post_id, type, content, image, like_count }: JsonObject): HistoryPost => ({
  postId: Number(post_id ?? 0),
  type: type === PostType.VIDEO ? PostType.VIDEO : PostType.PICTURE,
  content: String(content ?? ''),
  image: String(image ?? ''),
  likeCount: Number(like_count ?? 0),
});
