import { onceOnline } from '@/device/connectivity';
import { untilReachable } from './untilReachable';

const FIRST_RETRY_DELAY_MS = 10_000;
const MAX_RETRY_DELAY_MS = 60_000;
/**
 * If loading fails again this soon after a retry, the connection isn't the cause, so the next retry waits
 * longer.
 */
const SAME_FAILURE_MS = 30_000;

/** All callers share this retry, so that a single check of the gateway is enough. */
let nextRetry: Promise<void> | undefined;
let lastRetryAt = Number.NEGATIVE_INFINITY;
let retryDelayMs = FIRST_RETRY_DELAY_MS;

/**
 * Calls `retry` once when the phone is online again or the gateway answers, to load data that couldn't be
 * loaded before. If loading fails although the gateway answers, the next retries wait longer. Returns a
 * function that cancels the retry.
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
