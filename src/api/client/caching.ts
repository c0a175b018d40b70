import { apiEnvironment } from './environment';

/** A key that belongs to the signed-in user: the user's id, then the suffix. */
export function userKey(suffix: string): string {
  return `${apiEnvironment().session.userId}${suffix}`;
}

/**
 * Options for a call: a page opens with the first page of its list. An empty one is kept as any other, for what was there
 * before may have been taken back.
 */
export const firstPage = (cache: string | undefined, isFirst: boolean) => ({
  cache,
  cacheIf: () => isFirst,
});
