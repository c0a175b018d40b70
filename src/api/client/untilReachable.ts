import { Code, ConnectError } from '@connectrpc/connect';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { onceOnline } from '@/device/connectivity';
import { apiEnvironment } from './environment';

const MAX_POLL_DELAY_MS = 15_000;
const POLL_TIMEOUT_MS = 10_000;
const FIRST_DELAY_MS = 3000;
const MAX_BACKOFF_MS = 60_000;
const RETRY_DELAY_MS = 10_000;
const MAX_RETRY_DELAY_MS = 60_000;
/** If a retry fails again this soon, the cause isn't the connection, and the next retry waits longer. */
const SAME_FAILURE_MS = 30_000;

/**
 * Resolves when the gateway answers, even with an error. Polls
 * with exponential backoff and shows nothing to the user.
 */
export async function untilReachable(firstDelayMs: number): Promise<void> {
  for (let delayMs = firstDelayMs; ; delayMs = Math.min(delayMs * 2 || FIRST_DELAY_MS, MAX_POLL_DELAY_MS)) {
    await new Promise((resolve) => setTimeout(resolve, delayMs));
    if (await isReachable()) return;
  }
}

/**
 * Delays retries until the gateway answers. If a call fails
 * although the gateway answers, each retry waits longer.
 */
export class Backoff {
  private delay = FIRST_DELAY_MS;
  private isWaiting = false;

  async wait(): Promise<void> {
    const { delay: pause } = this;
    this.delay = Math.min(pause * 2, MAX_BACKOFF_MS);
    await untilReachable(pause);
  }

  /** Calls `tryAgain` after the wait. Further calls during the wait have no effect. */
  async retry(tryAgain: () => unknown): Promise<void> {
    if (this.isWaiting) return;
    this.isWaiting = true;
    await this.wait();
    this.isWaiting = false;
    tryAgain();
  }

  /** Call this after a success. */
  reset(): void {
    this.delay = FIRST_DELAY_MS;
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

async function isReachable(): Promise<boolean> {
  try {
    await apiEnvironment().transport.unary(
      Login.method.getPublicKey,
      undefined,
      POLL_TIMEOUT_MS,
      undefined,
      {},
    );
    return true;
  } catch (error) {
    const { code } = ConnectError.from(error);
    return code !== Code.Unavailable && code !== Code.DeadlineExceeded;
  }
}

let nextRetry: Promise<void> | undefined;
let lastRetryAt = Number.NEGATIVE_INFINITY;
let delay = RETRY_DELAY_MS;

/**
 * For data that couldn't be loaded: calls `retry` once when the phone is online again or the
 * gateway answers. If loading fails although the gateway answers, the next retries wait
 * longer. Returns a function that cancels the retry.
 */
export function retryOnReconnect(retry: () => void): () => void {
  let isOver = false;
  const stop = () => {
    isOver = true;
    stopListening();
  };
  const retryOnce = () => {
    if (isOver) return;
    stop();
    retry();
  };
  const stopListening = onceOnline(retryOnce);
  nextRetry ??= waitForNextRetry();
  void nextRetry.then(retryOnce);
  return stop;
}

async function waitForNextRetry(): Promise<void> {
  const failedAgain = performance.now() - lastRetryAt < SAME_FAILURE_MS;
  delay = failedAgain ? Math.min(delay * 2, MAX_RETRY_DELAY_MS) : RETRY_DELAY_MS;
  await untilReachable(delay);
  nextRetry = undefined;
  lastRetryAt = performance.now();
}
