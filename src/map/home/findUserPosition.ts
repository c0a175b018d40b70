import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';

const MAX_ATTEMPTS = 5;
const RETRY_DELAY_MS = 2000;
/** No new attempt starts after this time. Indoors, locating the phone may never succeed. */
const TIMEOUT_MS = 15_000;

/**
 * Locates the phone, with several attempts. Resolves to undefined if all of them fail. No new attempt starts
 * after `signal` was aborted.
 */
export async function findUserPosition(
  location: Services['location'],
  signal: AbortSignal,
): Promise<Position | undefined> {
  const deadline = Date.now() + TIMEOUT_MS;
  for (let attempt = 1; ; attempt++) {
    const position = await location.locate();
    if (position || attempt === MAX_ATTEMPTS || Date.now() >= deadline) return position;
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    if (signal.aborted) return undefined;
  }
}
