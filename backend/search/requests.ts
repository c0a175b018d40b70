import type { HandlerContext } from '@connectrpc/connect';
import { type Caller, callerOf } from '../gateway/authentication';
import { isPosition } from '../places/regions';

/**
 * Returns the caller with the position from the search request, or with their own if the request contains
 * none.
 */
export function callerFrom(context: HandlerContext, { lat, lng }: { lat: number; lng: number }): Caller {
  const caller = callerOf(context);
  return isPosition({ lat, lng }) ? { ...caller, position: { lat, lng } } : caller;
}

/** Returns a page of search results. Pages are numbered from 1. */
export function pageByNumber<T>(items: T[], { page, pageSize }: { page: number; pageSize: number }): T[] {
  const size = Math.min(Math.max(pageSize, 1), 100);
  const start = (Math.max(page, 1) - 1) * size;
  return items.slice(start, start + size);
}
