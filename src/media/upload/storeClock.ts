/** Less than this is the way of the answer. */
const CLOCKS_DIFFER = 60_000;

/** In milliseconds: how far the store's clock is ahead of the phone's. */
let ahead = 0;

/** The time by the object store's clock: it refuses what is dated otherwise, and ends a credential by its own. */
export const storeNow = () => Date.now() + ahead;

/** Whether the phone's clock was wrong. */
export function learnTime(date: string): boolean {
  const difference = Date.parse(date) - Date.now();
  if (!(Math.abs(difference - ahead) > CLOCKS_DIFFER)) return false;
  ahead = difference;
  return true;
}
