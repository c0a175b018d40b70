import { observable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import type { GetListByPublicReply } from '@/api/schema/gen/feed/v1/feed_pb';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { PostStore, Published } from './PostStore';

/** The reply of all requests for posts. */
export type PostPage = Pick<GetListByPublicReply, 'last' | 'list'>;

interface PostListOptions {
  /**
   * Loads the page at a cursor, which is 0 for the first page: `(last) => FeedPost.getListByUser(userId,
   * last)`.
   */
  load: (last: number) => Promise<PostPage | undefined>;
  /**
   * Hides posts that don't belong to the list any more, for example after an unlike in the list of liked
   * posts.
   */
  includes?: (postId: number) => boolean;
  /** Tells whether a post that the user has just published belongs to the list. */
  includesPublished?: (post: Published) => boolean;
}

/** Creates a list of post ids, from the newest post to the oldest. */
export function makePostList(posts: PostStore, options: PostListOptions): PagedList<number> {
  const { load, includes = () => true, includesPublished = () => false } = options;
  /**
   * How many of `posts.published` the server knew when it sent the first page. The list adds only later ones
   * itself.
   */
  const knownCount = observable.box(0);
  return new PagedList({
    async load(last = 0) {
      const publishedCount = posts.published.length;
      const page = await loadNonEmptyPage((cursor) => posts.load(load(cursor)), last);
      if (page && last === 0) runInAction(() => knownCount.set(publishedCount));
      const items = page?.list.map(({ postId }) => postId);
      return items && { items, nextCursor: (items.length > 0 && page?.last) || undefined };
    },
    async cached() {
      const page = await cachedReply(() => load(0));
      return page && posts.addCached(page.list).map(({ postId }) => postId);
    },
    key: (postId) => postId,
    select(received) {
      const published = posts.published.slice(knownCount.get()).filter(includesPublished);
      const newestIds = published.map(({ postId }) => postId).reverse();
      // The received page may already contain some of the new posts.
      const ids = [...new Set([...newestIds, ...received])];
      return ids.filter((id) => !posts.isHidden(id) && includes(id));
    },
  });
}

/**
 * Loads the page at a cursor, or the next one if that page is empty: the server may send an empty page in the
 * middle of a list. Two empty pages in a row mean that the list has ended.
 */
export async function loadNonEmptyPage(
  load: PostListOptions['load'],
  last: number,
): Promise<PostPage | undefined> {
  const page = await load(last);
  return page && page.list.length === 0 && page.last !== 0 ? load(page.last) : page;
}
