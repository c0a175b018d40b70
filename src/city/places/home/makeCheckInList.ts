import { FeedPost } from '@/api/client/feed';
import { type LocalFeedInfo, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { parseTimeLabel, type TimeOrLabel } from '@/app/timeLabels';
import type { Post } from '@/feed/store/Post';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { PagedList, pagedListOptions } from '@/ui_kit/lists/PagedList';

/** As much of a post as a place's page shows. */
export interface CheckIn {
  postId: number;
  type: PostType;
  authorId: number;
  content: string;
  /** The first picture, or the video's. */
  cover: string;
  releasedAt: TimeOrLabel;
  commentCount: number;
}

/**
 * What people wrote in a place, the newest first, beginning with what the user has just written there. The
 * server tells of each post with one picture only: the posts themselves live in the store once their page was
 * open, and know more.
 */
export function makeCheckInList(services: Services, clubId: number): PagedList<CheckIn> {
  const store = postStoreOf(services);
  const people = peopleOf(services);
  return new PagedList({
    ...pagedListOptions(
      (cursor = 0) =>
        people.mergeReply(FeedPost.getListByClubId(clubId, cursor), ({ posts }) =>
          posts.flatMap(({ author }) => author ?? []),
        ),
      ({ posts, cursor }) => {
        // What was hidden may be public once more.
        for (const { postId } of posts) if (!store.isShown(postId)) void store.loadDetail(postId, true);
        return { items: posts.map(readInfo), nextCursor: (posts.length > 0 && cursor) || undefined };
      },
    ),
    key: ({ postId }) => postId,
    select(listed) {
      const known = new Set(listed.map(({ postId }) => postId));
      const published = store.published
        .filter((post) => post.placeId === clubId && !known.has(post.postId))
        .map(({ postId }) => readPost(store.post(postId)!))
        .reverse();
      return [...published, ...listed].filter(
        ({ postId, authorId }) => store.isShown(postId) && !people.isHidden(authorId),
      );
    },
  });
}

function readInfo({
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

function readPost({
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
