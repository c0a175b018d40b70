import { apiEnvironment } from './environment';

export function userKey(suffix: string): string {
  return `${apiEnvironment().session.userId}${suffix}`;
}

/**
 * Call options that cache the first page of a list, to show it when the list is opened next time. Empty pages
 * are cached too, because they replace older pages whose items have been deleted.
 */
export const cacheFirstPage = (key: string | undefined, isFirst: boolean) => ({
  cache: key,
  cacheIf: () => isFirst,
});
