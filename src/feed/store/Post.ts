import type { GetDetailReply, PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { parseTimeLabel, type TimeOrLabel } from '@/app/timeLabels';
import type { Person } from '@/people/Person';

const sharedFields = [
  'content',
  'images',
  'hdImages',
  'video',
  'address',
  'lat',
  'lng',
  'clubInfo',
  'likeCount',
  'commentCount',
  'forwardCount',
  'like',
  'status',
  'visible',
  'replyPerm',
  'freeDownload',
] as const;

/** A post as the store holds it. Its author's data is in `People`. */
export interface Post extends Pick<PostPublicInfo, (typeof sharedFields)[number]> {
  readonly postId: number;
  readonly type: PostType;
  readonly authorId: number;
  /** Empty while the post is known only from a forward, which doesn't contain the post's own time. */
  readonly releasedAt: TimeOrLabel;
  /**
   * The user ids of mentioned people by name. Undefined until the post's details are loaded, as lists don't
   * have them.
   */
  readonly mentions?: Record<string, number>;
  readonly ipRegion?: string;
}

/** A forward has its own id and time. Everything else belongs to the forwarded post. */
export interface Forward {
  readonly postId: number;
  readonly sourceId: number;
  readonly forwarderId: number;
  readonly releasedAt: TimeOrLabel;
}

/** The relation between the signed-in user and another user. */
export type Relation = Pick<Person, 'isSelf' | 'isFollowing' | 'isFollower'>;

/** Returns the id of the post that a list entry shows: the entry itself, or the post that it forwards. */
const sourceIdOf = ({ postId, sourceId }: Pick<PostPublicInfo, 'postId' | 'sourceId'>) => sourceId || postId;

export function postFromListed(info: PostPublicInfo, known?: Post): Omit<Post, 'releasedAt'> & Partial<Post> {
  const postId = sourceIdOf(info);
  const isOwnEntry = postId === info.postId;
  return {
    ...pickSharedFields(info),
    postId,
    type: info.type,
    authorId: info.author?.userId ?? 0,
    ...(isOwnEntry && { releasedAt: parseTimeLabel(info.releaseTime, known?.releasedAt) }),
  };
}

export function postFromDetail(detail: GetDetailReply, known?: Post): Post {
  return {
    ...pickSharedFields(detail),
    postId: detail.sourceId,
    type: detail.video?.videoUrl ? PostType.VIDEO : PostType.PICTURE,
    authorId: detail.author?.userId ?? 0,
    releasedAt: parseTimeLabel(detail.releaseTime, known?.releasedAt),
    mentions: detail.mentions,
    ipRegion: detail.ipRegion,
  };
}

function pickSharedFields(message: PostPublicInfo | GetDetailReply) {
  return Object.fromEntries(sharedFields.map((field) => [field, message[field]])) as Pick<
    PostPublicInfo,
    (typeof sharedFields)[number]
  >;
}
