import { ConnectError } from '@connectrpc/connect';
import { untilReachable } from './untilReachable';

/** The delay before the first retry. Each further retry doubles it, up to the maximum. */
const FIRST_DELAY_MS = 3000;
const MAX_DELAY_MS = 60_000;

/**
 * Delays retries until the gateway answers. If a call fails
 * although the gateway answers, each retry waits longer.
 */
export class Backoff {
  private delayMs = FIRST_DELAY_MS;
  private isWaiting = false;

  async wait(): Promise<void> {
    const { delayMs } = this;
    this.delayMs = Math.min(delayMs * 2, MAX_DELAY_MS);
    await untilReachable(delayMs);
  }

  /** Calls `tryAgain` after the wait. Further calls during the wait have no effect. */
  async retry(tryAgain: () => unknown): Promise<void> {
    if (this.isWaiting) return;
    this.isWaiting = true;
    await this.wait();
    this.isWaiting = false;
    tryAgain();
  }

  /** Call this when a call has succeeded. The next retry then starts with the first delay again. */
  reset(): void {
    this.delayMs = FIRST_DELAY_MS;
  }
}

/**
 * Repeats a call until the server answers, as long as `isWanted` returns true. The call must throw a
 * ConnectError if no reply arrives.
 */
export async function retryUntilAnswered<Reply>(
  call: () => Promise<Reply>,
  isWanted: () => boolean | Promise<boolean>,
): Promise<Reply | undefined> {
  const backoff = new Backoff();
  do {
    try {
      return await call();
    } catch (error) {
      if (!(error instanceof ConnectError)) throw error;
    }
    await backoff.wait();
  } while (await isWanted());
  return undefined;
}
