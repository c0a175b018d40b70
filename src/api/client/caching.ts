import { apiEnvironment } from './environment';

/** A key that belongs to the signed-in user: the user's id, then the suffix. */
export function userKey(suffix: string): string {
  return `${apiEnvironment().session.userId}${suffix}`;
}

/**
 * For `cacheIf`: a page opens with the first page of its list. An empty one is kept as any other: what was there before
 * may have been taken back.
 */
export const isFirstPage = (cursor: number) => () => cursor === 0;
