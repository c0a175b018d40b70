import { Code, ConnectError } from '@connectrpc/connect';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { onceOnline } from '@/device/connectivity';
import { apiEnvironment } from './environment';

const MAX_DELAY = 15_000;
const DEADLINE = 10_000;
const FIRST_PAUSE = 3000;
const LONGEST_PAUSE = 60_000;
const RETRY_DELAY = 10_000;
const MAX_RETRY_DELAY = 60_000;
/** What fails so soon after a retry has more against it than the line. */
const SAME_TROUBLE = 30_000;

/** Done once the gateway answers, whatever it says. Polls with exponential backoff, and the user hears nothing of it. */
export async function untilReachable(pause: number): Promise<void> {
  for (let next = pause; ; next = Math.min(next * 2 || FIRST_PAUSE, MAX_DELAY)) {
    await new Promise((resolve) => setTimeout(resolve, next));
    if (await isReachable()) return;
  }
}

/**
 * Waits for the gateway before something is tried again. What fails although the gateway answers has to wait longer each
 * time.
 */
export class Backoff {
  private pause = FIRST_PAUSE;
  private isWaiting = false;

  async wait(): Promise<void> {
    const { pause } = this;
    this.pause = Math.min(pause * 2, LONGEST_PAUSE);
    await untilReachable(pause);
  }

  /** Tries again then: once for all that fail meanwhile. */
  async retry(tryAgain: () => unknown): Promise<void> {
    if (this.isWaiting) return;
    this.isWaiting = true;
    await this.wait();
    this.isWaiting = false;
    tryAgain();
  }

  /** It has worked. */
  reset(): void {
    this.pause = FIRST_PAUSE;
  }
}

/**
 * Asks until there is an answer: for calls that fail with a ConnectError without one. Before each further attempt
 * `isWanted` tells whether somebody still waits for it.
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
    await apiEnvironment().transport.unary(Login.method.getPublicKey, undefined, DEADLINE, undefined, {});
    return true;
  } catch (error) {
    const { code } = ConnectError.from(error);
    return code !== Code.Unavailable && code !== Code.DeadlineExceeded;
  }
}

let waiting: Promise<void> | undefined;
let retriedAt = Number.NEGATIVE_INFINITY;
let delay = RETRY_DELAY;

/**
 * For what could not be loaded: calls once the phone finds a network again or the gateway answers, unless the answer is
 * called before. What fails although the gateway answers is tried less and less often.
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
  waiting ??= untilNextTry();
  void waiting.then(retryOnce);
  return stop;
}

async function untilNextTry(): Promise<void> {
  const failedAgain = performance.now() - retriedAt < SAME_TROUBLE;
  delay = failedAgain ? Math.min(delay * 2, MAX_RETRY_DELAY) : RETRY_DELAY;
  await untilReachable(delay);
  waiting = undefined;
  retriedAt = performance.now();
}
