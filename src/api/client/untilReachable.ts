import { Code, ConnectError } from '@connectrpc/connect';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { onceOnline } from '@/device/connectivity';
import { apiEnvironment } from './environment';

/** The delay between two checks of the gateway. It doubles after each check. */
const FIRST_POLL_DELAY_MS = 3000;
const MAX_POLL_DELAY_MS = 15_000;
const POLL_TIMEOUT_MS = 10_000;

/** The delay before `Backoff` retries. It doubles until a call succeeds. */
const FIRST_BACKOFF_MS = 3000;
const MAX_BACKOFF_MS = 60_000;

/** The delay before `retryOnReconnect` retries. */
const FIRST_RETRY_DELAY_MS = 10_000;
const MAX_RETRY_DELAY_MS = 60_000;
/** If a retry fails again this soon, the cause isn't the connection, and the next retry waits longer. */
const SAME_FAILURE_MS = 30_000;

/**
 * Resolves when the gateway answers, even with an error. Polls
 * with exponential backoff and shows nothing to the user.
 */
export async function untilReachable(firstDelayMs: number): Promise<void> {
  let delayMs = firstDelayMs;
  while (true) {
    await new Promise((resolve) => setTimeout(resolve, delayMs));
    if (await isReachable()) return;
    delayMs = delayMs === 0 ? FIRST_POLL_DELAY_MS : Math.min(delayMs * 2, MAX_POLL_DELAY_MS);
  }
}

/**
 * Delays retries until the gateway answers. If a call fails
 * although the gateway answers, each retry waits longer.
 */
export class Backoff {
  private delayMs = FIRST_BACKOFF_MS;
  private isWaiting = false;

  async wait(): Promise<void> {
    const { delayMs } = this;
    this.delayMs = Math.min(delayMs * 2, MAX_BACKOFF_MS);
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

  /** Call this after a success. */
  reset(): void {
    this.delayMs = FIRST_BACKOFF_MS;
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
let retryDelayMs = FIRST_RETRY_DELAY_MS;

/**
 * Calls `retry` once when the phone is online again or the gateway answers, to load
 * data that couldn't be loaded before. If loading fails although the gateway
 * answers, the next retries wait longer. Returns a function that cancels the retry.
 */
export function retryOnReconnect(retry: () => void): () => void {
  let isDone = false;
  const cancel = () => {
    isDone = true;
    stopListening();
  };
  const retryOnce = () => {
    if (isDone) return;
    cancel();
    retry();
  };
  const stopListening = onceOnline(retryOnce);
  nextRetry ??= waitForNextRetry();
  void nextRetry.then(retryOnce);
  return cancel;
}

async function waitForNextRetry(): Promise<void> {
  const failedAgain = performance.now() - lastRetryAt < SAME_FAILURE_MS;
  retryDelayMs = failedAgain ? Math.min(retryDelayMs * 2, MAX_RETRY_DELAY_MS) : FIRST_RETRY_DELAY_MS;
  await untilReachable(retryDelayMs);
  nextRetry = undefined;
  lastRetryAt = performance.now();
}
