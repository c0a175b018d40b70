/** Smaller differences are ignored, because a slow response can cause them. */
const MIN_DIFFERENCE_MS = 60_000;

/** How far the servers' clock is ahead of the phone's. */
let offsetMs = 0;

/**
 * The current time on the servers' clock. Use it for dates that servers set or check, because the phone's
 * clock may be wrong.
 */
export const serverNow = () => Date.now() + offsetMs;

/** Called when the offset changes, so that displayed times can be corrected. */
export const clockListeners = new Set<() => void>();

/** Updates the clock offset from the date of a response. Returns true if the offset has changed. */
export function syncServerClock(date: string): boolean {
  const difference = Date.parse(date) - Date.now();
  if (!(Math.abs(difference - offsetMs) > MIN_DIFFERENCE_MS)) return false;
  offsetMs = difference;
  for (const listener of clockListeners) listener();
  return true;
}

/**
 * Like `syncServerClock`, but ignores responses that took a minute or longer, because their date may be
 * outdated. This happens if the phone sleeps during a request.
 */
export function syncServerClockSince(requestedAt: number, date: string): void {
  if (Math.abs(Date.now() - requestedAt) < MIN_DIFFERENCE_MS) syncServerClock(date);
}
