import { cachedReply } from '@/api/client/cachedReply';
import { FROM_CACHE, nextTimestamp } from '@/app/sync/logicalClock';
import type { PagedListOptions } from './PagedList';
import type { Page } from './PageFetcher';

/**
 * Creates the options of a `PagedList` from an API call and a function that reads its reply. If the API
 * client caches the call, the list starts with the cached first page.
 *
 *     new PagedList({ ...pagedListOptions((last = 0) => SnsLike.getLikedList(last), readPage), key })
 */
export function pagedListOptions<Reply, Item, Cursor = number>(
  request: (cursor: Cursor | undefined) => Promise<Reply | undefined>,
  read: (reply: Reply, cursor: Cursor | undefined, requestedAt: number) => Page<Item, Cursor>,
): Pick<PagedListOptions<Item, Cursor>, 'load' | 'cached'> {
  return {
    async load(cursor) {
      const requestedAt = nextTimestamp();
      const reply = await request(cursor);
      return reply && read(reply, cursor, requestedAt);
    },
    async cached() {
      const cached = await cachedReply(() => request(undefined));
      return cached && read(cached, undefined, FROM_CACHE).items;
    },
  };
}
