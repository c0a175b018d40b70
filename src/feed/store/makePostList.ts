import { observable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';
import type { GetListByPublicReply } from '@/api/schema/gen/feed/v1/feed_pb';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { PostStore, Published } from './PostStore';

/** What all requests for posts answer. */
export type PostPage = Pick<GetListByPublicReply, 'last' | 'list'>;

interface PostListOptions {
  /** The page at a cursor, 0 for the first: `(last) => FeedPost.getListByUser(userId, last)`. */
  load: (last: number) => Promise<PostPage | undefined>;
  /** Leaves out posts that don't belong here any more: unliked ones from the liked posts. */
  keeps?: (postId: number) => boolean;
  /** Which of the user's new posts belong here. */
  takes?: (post: Published) => boolean;
}

/** Any list of posts that is read from the newest to the oldest. It holds ids: the posts are the store's. */
export function makePostList(
  posts: PostStore,
  { load, keeps = () => true, takes = () => false }: PostListOptions,
): PagedList<number> {
  /** So many of the user's new posts the server had before it gave the first page. */
  const known = observable.box(0);
  return new PagedList({
    async load(last = 0) {
      const published = posts.published.length;
      const page = await findPosts((cursor) => posts.load(load(cursor)), last);
      if (page && last === 0) runInAction(() => known.set(published));
      const items = page?.list.map(({ postId }) => postId);
      return items && { items, nextCursor: (items.length > 0 && page?.last) || undefined };
    },
    async cached() {
      const page = await cachedReply(() => load(0));
      return page && posts.addCached(page.list).map(({ postId }) => postId);
    },
    key: (postId) => postId,
    select(listed) {
      const published = posts.published.slice(known.get()).filter(takes);
      const newest = published.map(({ postId }) => postId).reverse();
      // The server may have listed some of them already.
      return [...new Set([...newest, ...listed])].filter((id) => !posts.isHidden(id) && keeps(id));
    },
  });
}

/**
 * The page at a cursor, or the one after it: the server may have nothing to say about one stretch of a list and more after
 * it. Where neither holds a post, the list has ended.
 */
export async function findPosts(load: PostListOptions['load'], last: number): Promise<PostPage | undefined> {
  const page = await load(last);
  return page && page.list.length === 0 && page.last !== 0 ? load(page.last) : page;
}
