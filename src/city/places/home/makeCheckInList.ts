import { FeedPost } from '@/api/client/feed';
import { type LocalFeedInfo, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { parseTimeLabel, type TimeOrLabel } from '@/app/timeLabels';
import type { Post } from '@/feed/store/Post';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { PagedList, pagedListOptions } from '@/ui_kit/lists/PagedList';

/** The part of a post that the page of a place shows. */
export interface CheckIn {
  postId: number;
  type: PostType;
  authorId: number;
  content: string;
  /** The first photo, or the cover of the video. */
  cover: string;
  releasedAt: TimeOrLabel;
  commentCount: number;
}

/**
 * The posts that were published at a place, the newest first. The
 * user's new posts are at the top until the server lists them.
 */
export function makeCheckInList(services: Services, placeId: number): PagedList<CheckIn> {
  const store = postStoreOf(services);
  const people = peopleOf(services);
  return new PagedList({
    ...pagedListOptions(
      (cursor = 0) =>
        people.mergeReply(FeedPost.getListByClubId(placeId, cursor), ({ posts }) =>
          posts.flatMap(({ author }) => author ?? []),
        ),
      ({ posts, cursor }) => {
        // The author may have made a hidden post public again.
        for (const { postId } of posts)
          if (!store.isAvailable(postId)) void store.loadDetail(postId, { silent: true });
        return { items: posts.map(fromInfo), nextCursor: (posts.length > 0 && cursor) || undefined };
      },
    ),
    key: ({ postId }) => postId,
    select(listed) {
      const listedIds = new Set(listed.map(({ postId }) => postId));
      const published = store.published
        .filter((post) => post.placeId === placeId && !listedIds.has(post.postId))
        .map(({ postId }) => fromStoredPost(store.post(postId)!))
        .reverse();
      return [...published, ...listed].filter(
        ({ postId, authorId }) => store.isAvailable(postId) && !people.isHidden(authorId),
      );
    },
  });
}

function fromInfo({
  postId,
  type,
  author,
  content,
  images,
  releaseTime,
  commentCount,
}: LocalFeedInfo): CheckIn {
  const [authorId, cover, releasedAt] = [author?.userId ?? 0, images?.url ?? '', parseTimeLabel(releaseTime)];
  return { postId, type, authorId, content, cover, releasedAt, commentCount };
}

function fromStoredPost({
  postId,
  type,
  authorId,
  content,
  images,
  video,
  releasedAt,
  commentCount,
}: Post): CheckIn {
  const cover = (type === PostType.VIDEO ? video?.coverUrl : images[0]?.url) ?? '';
  return { postId, type, authorId, content, cover, releasedAt, commentCount };
}
