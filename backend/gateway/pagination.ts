/** A part of a list, and the cursor for the part after it; 0 says that nothing follows. */
export interface Page<T> {
  last: number;
  list: T[];
}

/**
 * The next part of a list whose positions fall from item to item. Cursors are positions, not counts, so
 * nobody misses an item or sees one twice because of what came or went meanwhile. Items that share a
 * position stay together, even if that makes the page longer.
 */
export function pageOf<T>(
  items: readonly T[],
  positionOf: (item: T) => number,
  last: number,
  size: number,
): Page<T> {
  const list = partOf(items, positionOf, last, size);
  const end = list.at(-1);
  return { list, last: end && end !== items.at(-1) ? positionOf(end) : 0 };
}

/** Feeds lose a shorter page when the end comes right after it. */
const leastInFeed = 15;

/**
 * The same for the feeds of posts. Their pages drop whatever comes together with cursor 0, so the end is an
 * empty page of its own, and a short rest goes out with the page before it.
 */
export function feedPageOf<T>(
  items: readonly T[],
  positionOf: (item: T) => number,
  last: number,
  size: number,
): Page<T> {
  const part = partOf(items, positionOf, last, size);
  const all = partOf(items, positionOf, last, items.length);
  const list = all.length - part.length < leastInFeed ? all : part;
  const end = list.at(-1);
  const onlyPage = last <= 0 && all.length < leastInFeed;
  return { list, last: end && !onlyPage ? positionOf(end) : 0 };
}

function partOf<T>(items: readonly T[], positionOf: (item: T) => number, last: number, size: number): T[] {
  // Some lists ask with -1 for the beginning.
  const start = last > 0 ? items.findIndex((item) => positionOf(item) < last) : 0;
  if (start < 0) return [];
  let end = start + Math.min(Math.max(size, 1), 100);
  while (end < items.length && positionOf(items[end]!) === positionOf(items[end - 1]!)) end += 1;
  return items.slice(start, end);
}
