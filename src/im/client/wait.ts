/*
 * Turns a timer of the given clock into an awaitable promise.
 */
import type { Clock } from './ports';

export const wait = (clock: Clock, ms: number): Promise<void> =>
  new Promise((resolve) => clock.setTimeout(resolve, ms));
