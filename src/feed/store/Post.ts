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

/** A post as every card and page reads it. Its author lives once for all his posts: the store tells of him by id. */
export interface Post extends Pick<PostPublicInfo, (typeof sharedFields)[number]> {
  readonly postId: number;
  readonly type: PostType;
  readonly authorId: number;
  /** Empty while the post is known only from somebody's forward. */
  readonly releasedAt: TimeOrLabel;
  /** Known once the post's page was open. */
  readonly mentions?: Record<string, number>;
  readonly ipRegion?: string;
}

/** Somebody's forward: an id and a time of its own, everything else is the post's. */
export interface Forward {
  readonly postId: number;
  readonly sourceId: number;
  readonly forwarderId: number;
  readonly releasedAt: TimeOrLabel;
}

/** How the signed-in user and somebody else stand to each other. */
export type Relation = Pick<Person, 'isSelf' | 'isFollowing' | 'isFollower'>;

/** The post whose texts, pictures and likes a list's entry shows: its own, or the one that it forwards. */
const sourceIdOf = ({ postId, sourceId }: Pick<PostPublicInfo, 'postId' | 'sourceId'>) => sourceId || postId;

export function postOfInfo(info: PostPublicInfo, known?: Post): Omit<Post, 'releasedAt'> & Partial<Post> {
  const postId = sourceIdOf(info);
  const isOwnEntry = postId === info.postId;
  return {
    ...shared(info),
    postId,
    type: info.type,
    authorId: info.author?.userId ?? 0,
    ...(isOwnEntry && { releasedAt: parseTimeLabel(info.releaseTime, known?.releasedAt) }),
  };
}

export function postOfDetail(detail: GetDetailReply, known?: Post): Post {
  return {
    ...shared(detail),
    postId: detail.sourceId,
    type: detail.video?.videoUrl ? PostType.VIDEO : PostType.PICTURE,
    authorId: detail.author?.userId ?? 0,
    releasedAt: parseTimeLabel(detail.releaseTime, known?.releasedAt),
    mentions: detail.mentions,
    ipRegion: detail.ipRegion,
  };
}

function shared(message: PostPublicInfo | GetDetailReply) {
  return Object.fromEntries(sharedFields.map((field) => [field, message[field]])) as Pick<
    PostPublicInfo,
    (typeof sharedFields)[number]
  >;
}
