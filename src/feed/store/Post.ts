import type { ClubInfo, GetDetailReply, PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { parseTimeLabel } from '@/app/serverTimeLabels';
import type { TimeOrLabel } from '@/app/timeLabels';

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
  /** Empty if the app has loaded only a forwarded version of the post, which has a different time. */
  readonly releasedAt: TimeOrLabel;
  /** Maps the names of mentioned people to their user ids. Missing until the post's details are loaded. */
  readonly mentions?: Record<string, number>;
  readonly ipRegion?: string;
}

/**
 * Whether some details of the post are missing, because the app has loaded only a forwarded version of the
 * post.
 */
export const isIncomplete = ({ releasedAt }: Post) => releasedAt === '';

/**
 * A post that a user has forwarded to their own profile. It has its own id and time, but shows the content of
 * the original post.
 */
export interface Forward {
  readonly postId: number;
  /** The id of the original post. */
  readonly sourceId: number;
  readonly forwarderId: number;
  readonly releasedAt: TimeOrLabel;
}

/**
 * For a forwarded post, returns the id of the original post. For any other post, returns the post's own id.
 */
export const shownPostId = ({ postId, sourceId }: Pick<PostPublicInfo, 'postId' | 'sourceId'>) =>
  sourceId || postId;

/**
 * Converts a post from the server's lists. For a forwarded post, returns the
 * original post. `known` is the post from an earlier reply, if there is one.
 */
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

/** Converts the details of a post, which are always those of the original post. */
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
