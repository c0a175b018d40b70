import type { ImPorts } from '../ports';
import { wait } from '../wait';
import type { ConnectionAttempt } from './ConnectionAttempt';
import { errorType } from './logFailure';

/** The delay doubles after each further failure. */
const FIRST_RETRY_DELAY_MS = 15_000;
const MAX_RETRY_DELAY_MS = 60_000;

/** Repeats the conversation sync until it succeeds or the connection ends. */
export async function syncWithRetries(
  attempt: ConnectionAttempt,
  sync: () => Promise<void>,
  { clock, log }: ImPorts,
): Promise<void> {
  for (let delayMs = FIRST_RETRY_DELAY_MS; attempt.isCurrent(); delayMs *= 2) {
    try {
      await sync();
      return;
    } catch (error) {
      if (!attempt.isCurrent()) return;
      log.error(`Conversation sync failed: ${errorType(error)}`);
    }
    await wait(clock, Math.min(delayMs, MAX_RETRY_DELAY_MS));
  }
}
