import type { DescMessage, DescMethodUnary, Message } from '@bufbuild/protobuf';
import type { GenMessage } from '@bufbuild/protobuf/codegenv2';
import { callApi } from './callApi';
import { apiEnvironment } from './environment';

const PAGE_SIZE = 20;

export function userKey(suffix: string): string {
  return `${apiEnvironment().session.userId}${suffix}`;
}

/**
 * Call options that cache the first page of a list, to show it when the list is opened next time. Empty pages
 * are cached too, because they replace older pages whose items have been deleted.
 */
export const cacheFirstPage = (key: string, isFirst: boolean) => ({
  cache: key,
  cacheIf: () => isFirst,
});

/**
 * Call options that cache a reply about a region only if the user is there. `isHere` is checked again when the
 * reply arrives, because the user may have reached another region.
 */
export const cacheOwnRegion = (key: string, isHere: () => boolean) => ({
  cache: isHere() ? key : undefined,
  cacheIf: isHere,
});

/** Requests a page of a list, and caches the first page. `last` is the page's cursor, 0 for the first one. */
export const fetchPage = <Output extends DescMessage>(
  method: DescMethodUnary<GenMessage<Message & { last: number; size: number }>, Output>,
  last: number,
  cacheKey: string,
) => callApi(method, { last, size: PAGE_SIZE }, cacheFirstPage(cacheKey, !last));
