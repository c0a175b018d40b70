/** Less than this is the way of the answer. */
const CLOCKS_DIFFER = 60_000;

/** In milliseconds: how far the servers' clock is ahead of the phone's. */
let ahead = 0;

/**
 * The time by the servers' clock: by it messages are dated, Sparkles and credentials end, and the object store refuses
 * what is dated otherwise.
 */
export const serverNow = () => Date.now() + ahead;

/** What shows times is told when they turn out to be others. */
export const clockListeners = new Set<() => void>();

/** Whether the phone's clock was wrong. */
export function learnTime(date: string): boolean {
  const difference = Date.parse(date) - Date.now();
  if (!(Math.abs(difference - ahead) > CLOCKS_DIFFER)) return false;
  ahead = difference;
  for (const listener of clockListeners) listener();
  return true;
}

/** Learns from an answer as well, unless the phone has slept since that was written. */
export function learnTimeSince(requestedAt: number, date: string): void {
  if (Math.abs(Date.now() - requestedAt) < CLOCKS_DIFFER) learnTime(date);
}
