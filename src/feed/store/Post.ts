import type { ClubInfo, GetDetailReply, PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { parseTimeLabel } from '@/app/serverTimeLabels';
import type { TimeOrLabel } from '@/app/timeLabels';
import type { Person } from '@/people/Person';

/** These fields have the same names in list entries, in post details and in `Post`. */
const sharedFields = [
  'content',
  'images',
  'hdImages',
  'video',
  'address',
  'lat',
  'lng',
  'likeCount',
  'commentCount',
  'forwardCount',
  'like',
  'status',
  'visible',
  'replyPerm',
  'freeDownload',
] as const;

type SharedFields = Pick<PostPublicInfo, (typeof sharedFields)[number]>;

export type PostPlace = ClubInfo;

/** A post in the store. The author's data is in `People`. */
export interface Post extends SharedFields {
  readonly postId: number;
  readonly type: PostType;
  readonly authorId: number;
  readonly place?: PostPlace;
  /**
   * Empty if only a forward of the post is loaded, because forwards don't contain the time of the original
   * post.
   */
  readonly releasedAt: TimeOrLabel;
  /** Maps the names of mentioned people to their user ids. Missing until the post's details are loaded. */
  readonly mentions?: Record<string, number>;
  readonly ipRegion?: string;
}

/** Whether only a forward of the post is loaded, so that the post's own details are missing. */
export const isIncomplete = ({ releasedAt }: Post) => releasedAt === '';

/**
 * A post that a user has shared on their own profile. The forward has its own id and time. Everything else
 * belongs to the forwarded post.
 */
export interface Forward {
  readonly postId: number;
  readonly sourceId: number;
  readonly forwarderId: number;
  readonly releasedAt: TimeOrLabel;
}

/** The relation between the signed-in user and another user. */
export type Relation = Pick<Person, 'isSelf' | 'isFollowing' | 'isFollower'>;

/** Returns the id of the post that an entry of a list shows. For a forward, this is the forwarded post. */
export const shownPostId = ({ postId, sourceId }: Pick<PostPublicInfo, 'postId' | 'sourceId'>) =>
  sourceId || postId;

/** Converts an entry of a list. For a forward, the result is the forwarded post. */
export function postFromListed(info: PostPublicInfo, known?: Post): Post {
  const postId = shownPostId(info);
  const isForward = postId !== info.postId;
  return {
    ...pickSharedFields(info),
    postId,
    type: info.type,
    authorId: info.author?.userId ?? 0,
    place: placeOf(info),
    releasedAt: isForward ? (known?.releasedAt ?? '') : parseTimeLabel(info.releaseTime, known?.releasedAt),
  };
}

export function postFromDetail(detail: GetDetailReply, known?: Post): Post {
  return {
    ...pickSharedFields(detail),
    postId: detail.sourceId,
    type: detail.video?.videoUrl ? PostType.VIDEO : PostType.PICTURE,
    authorId: detail.author?.userId ?? 0,
    place: placeOf(detail),
    releasedAt: parseTimeLabel(detail.releaseTime, known?.releasedAt),
    mentions: detail.mentions,
    ipRegion: detail.ipRegion,
  };
}

function pickSharedFields(message: PostPublicInfo | GetDetailReply): SharedFields {
  const entries = sharedFields.map((field) => [field, message[field]]);
  return Object.fromEntries(entries) as SharedFields;
}

/** For a post without a place, the server sends an empty place. */
const placeOf = ({ clubInfo }: PostPublicInfo | GetDetailReply): PostPlace | undefined =>
  clubInfo?.clubId ? clubInfo : undefined;
