import { apiEnvironment } from './environment';

/** A key that belongs to the signed-in user: the user's id, then the suffix. */
export function userKey(suffix: string): string {
  return `${apiEnvironment().session.userId}${suffix}`;
}

/** For `cacheIf`: a page opens with the first page of its list, and an empty one doesn't replace it. */
export function filledFirstPage(cursor: number): (reply: { list: unknown[] }) => boolean {
  return ({ list }) => cursor === 0 && list.length > 0;
}
