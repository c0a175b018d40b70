import { FeedPost } from '@/api/client/feed';
import { type LocalFeedInfo, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { parseTimeLabel } from '@/app/serverTimeLabels';
import type { Services } from '@/app/services';
import type { TimeOrLabel } from '@/app/timeLabels';
import type { Post } from '@/feed/store/Post';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { pagedListOptions } from '@/ui_kit/lists/pagedListOptions';

/** A post, as shown on the page of a place. */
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
 * Creates the list of posts that were published at a place, newest first. The user's new posts are at the top
 * until the server lists them.
 */
export function makeCheckInList(services: Services, placeId: number): PagedList<CheckIn> {
  const store = postStoreOf(services);
  const people = peopleOf(services);

  async function fetchPosts(cursor = 0) {
    const reply = await people.mergeReply(FeedPost.getListByClubId(placeId, cursor), ({ posts }) =>
      posts.flatMap(({ author }) => author ?? []),
    );
    // Checks hidden posts again, because their authors may have made them public.
    const hiddenPosts = reply?.posts.filter(({ postId }) => !store.isAvailable(postId)) ?? [];
    for (const { postId } of hiddenPosts) void store.loadDetail(postId, { silent: true });
    return reply;
  }

  /** The user's new posts at this place that the server doesn't list yet, newest first. */
  function unlistedPosts(listed: readonly CheckIn[]): CheckIn[] {
    const listedIds = new Set(listed.map(({ postId }) => postId));
    return store.published
      .filter((post) => post.placeId === placeId && !listedIds.has(post.postId))
      .map(({ postId }) => fromStoredPost(store.post(postId)!))
      .reverse();
  }

  const isVisible = ({ postId, authorId }: CheckIn) =>
    store.isAvailable(postId) && !people.isHidden(authorId);

  return new PagedList({
    ...pagedListOptions(fetchPosts, ({ posts, cursor }) => ({
      items: posts.map(fromInfo),
      nextCursor: posts.length > 0 && cursor !== 0 ? cursor : undefined,
    })),
    key: ({ postId }) => postId,
    select: (listed) => [...unlistedPosts(listed), ...listed].filter(isVisible),
  });
}

const fromInfo = (info: LocalFeedInfo): CheckIn => ({
  postId: info.postId,
  type: info.type,
  authorId: info.author?.userId ?? 0,
  content: info.content,
  cover: info.images?.url ?? '',
  releasedAt: parseTimeLabel(info.releaseTime),
  commentCount: info.commentCount,
});

const fromStoredPost = (post: Post): CheckIn => ({
  postId: post.postId,
  type: post.type,
  authorId: post.authorId,
  content: post.content,
  cover: (post.type === PostType.VIDEO ? post.video?.coverUrl : post.images[0]?.url) ?? '',
  releasedAt: post.releasedAt,
  commentCount: post.commentCount,
});
