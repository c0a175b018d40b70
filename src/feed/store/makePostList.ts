import { observable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import type { GetListByPublicReply } from '@/api/schema/gen/feed/v1/feed_pb';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { PostStore, Published } from './PostStore';

/** The fields that all replies with a page of posts have in common. */
export type PostPage = Pick<GetListByPublicReply, 'last' | 'list'>;

interface PostListOptions {
  /** Loads the page at a cursor. The cursor of the first page is 0. */
  load: (cursor: number) => Promise<PostPage | undefined>;
  /**
   * Returns whether a loaded post still belongs to the list. For example, a post leaves the list of liked
   * posts when the user removes the like.
   */
  includes?: (postId: number) => boolean;
  /**
   * Returns whether a post that the user has just published belongs to the list. By default, new posts aren't
   * added.
   */
  includesPublished?: (post: Published) => boolean;
}

/** Creates a list of post ids, from the newest post to the oldest. */
export function makePostList(posts: PostStore, options: PostListOptions): PagedList<number> {
  const { load, includes = () => true, includesPublished = () => false } = options;
  const loadIntoStore = (cursor: number) => posts.load(load(cursor));
  /**
   * The number of entries in `posts.published` that the server's first page already includes. `select` adds
   * the later entries.
   */
  const syncedCount = observable.box(0);
  return new PagedList({
    async load(cursor = 0) {
      // Count before the request, because the reply may not include what the user publishes in the meantime.
      const publishedCount = posts.published.length;
      const page = await loadNonEmptyPage(loadIntoStore, cursor);
      if (!page) return undefined;
      if (cursor === 0) runInAction(() => syncedCount.set(publishedCount));
      const hasNext = page.list.length > 0 && page.last !== 0;
      return { items: idsOf(page.list), nextCursor: hasNext ? page.last : undefined };
    },
    async cached() {
      const page = await cachedReply(() => load(0));
      return page && idsOf(posts.mergeCachedList(page.list));
    },
    key: (postId) => postId,
    select(received) {
      const newPosts = posts.published.slice(syncedCount.get()).filter(includesPublished);
      const newestFirst = idsOf(newPosts).reverse();
      // The set removes duplicates, because the received page may already contain some of the new posts.
      const ids = [...new Set([...newestFirst, ...received])];
      return ids.filter((id) => !posts.isRemovedFromLists(id) && includes(id));
    },
  });
}

const idsOf = (posts: readonly { postId: number }[]) => posts.map(({ postId }) => postId);

/**
 * Loads the page at a cursor, or the next one if that page is empty: the server may send an empty page in the
 * middle of a list. Two empty pages in a row mean that the list has ended.
 */
export async function loadNonEmptyPage(
  load: PostListOptions['load'],
  cursor: number,
): Promise<PostPage | undefined> {
  const page = await load(cursor);
  const isEmptyInTheMiddle = page?.list.length === 0 && page.last !== 0;
  return isEmptyInTheMiddle ? load(page.last) : page;
}
