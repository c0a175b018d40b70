import type { HandlerContext } from '@connectrpc/connect';
import { type Caller, callerOf } from '../gateway/authentication';
import { isPosition, type Position } from '../places/regions';

/**
 * Returns the caller with the position from the search request, or with their own if the request contains
 * none.
 */
export function callerWithPositionFrom({ lat, lng }: Position, context: HandlerContext): Caller {
  const caller = callerOf(context);
  return isPosition({ lat, lng }) ? { ...caller, position: { lat, lng } } : caller;
}
