const MAX_PAGE_SIZE = 100;

const limitSize = (size: number) => Math.min(Math.max(size, 1), MAX_PAGE_SIZE);

/** A page of a list. `last` is the cursor for the next page, or 0 if this is the last page. */
export interface Page<T> {
  last: number;
  list: T[];
}

/**
 * Returns the page that follows the cursor `last`. The items are sorted by descending position. A cursor is
 * a position and not a count, so that no item is skipped or repeated when items are added or deleted between
 * two requests. Items with the same position stay on one page, even if that makes it longer than `size`.
 */
export function pageOf<T>(
  items: readonly T[],
  positionOf: (item: T) => number,
  last: number,
  size: number,
): Page<T> {
  const list = itemsAfter(items, positionOf, last, size);
  const end = list.at(-1);
  return { list, last: end && end !== items.at(-1) ? positionOf(end) : 0 };
}

/**
 * Minimum length of a feed's last page. If fewer posts remain, they are added to the page before it.
 * Otherwise they could get lost when a client refreshes the feed: the client may load pages until it has this
 * many posts, and discard the loaded posts if the feed ends earlier.
 */
const MIN_FEED_PAGE = 15;

/**
 * Like `pageOf`, but for feeds of posts. Clients may ignore the posts of a page that has no cursor for the
 * next page. So the last page with posts also has a cursor, and an empty page follows it. A feed with fewer
 * than `MIN_FEED_PAGE` posts needs no empty page, because clients never ignore the posts of the first page.
 */
export function feedPageOf<T>(
  items: readonly T[],
  positionOf: (item: T) => number,
  last: number,
  size: number,
): Page<T> {
  const part = itemsAfter(items, positionOf, last, size);
  const all = itemsAfter(items, positionOf, last, items.length);
  const list = all.length - part.length < MIN_FEED_PAGE ? all : part;
  const end = list.at(-1);
  const isOnlyPage = last <= 0 && all.length < MIN_FEED_PAGE;
  return { list, last: end && !isOnlyPage ? positionOf(end) : 0 };
}

function itemsAfter<T>(
  items: readonly T[],
  positionOf: (item: T) => number,
  last: number,
  size: number,
): T[] {
  // Some clients request the first page with -1.
  const start = last > 0 ? items.findIndex((item) => positionOf(item) < last) : 0;
  if (start < 0) return [];
  let end = start + limitSize(size);
  while (end < items.length && positionOf(items[end]!) === positionOf(items[end - 1]!)) end += 1;
  return items.slice(start, end);
}

/** Returns a page of a list whose pages are numbered from 1. */
export function pageByNumber<T>(items: T[], { page, pageSize }: { page: number; pageSize: number }): T[] {
  const size = limitSize(pageSize);
  const start = (Math.max(page, 1) - 1) * size;
  return items.slice(start, start + size);
}
