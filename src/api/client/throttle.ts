import type { DescMethodUnary } from '@bufbuild/protobuf';
import { apiEnvironment } from './environment';

const INTERVAL_MS = 3000;

const lastCalls = new Map<DescMethodUnary, { token: string; startedAt: number }>();
const scheduledCalls = new Map<DescMethodUnary, Promise<unknown>>();

/**
 * Lets one call of a method start per interval. Callers that come too early share one later
 * call, so that all of them get current data. Failed calls count, too. A new session isn't
 * throttled, because the data of the last one was removed.
 */
export function throttle<Answer>(method: DescMethodUnary, call: () => Promise<Answer>): Promise<Answer> {
  const { token } = apiEnvironment().session;
  const lastCall = lastCalls.get(method);
  const now = performance.now();
  const waitMs = lastCall?.token === token ? lastCall.startedAt + INTERVAL_MS - now : 0;
  if (waitMs <= 0) {
    lastCalls.set(method, { token, startedAt: now });
    return call();
  }
  const scheduledCall = scheduledCalls.get(method) ?? callLater(method, call, waitMs);
  scheduledCalls.set(method, scheduledCall);
  return scheduledCall as Promise<Answer>;
}

async function callLater<Answer>(
  method: DescMethodUnary,
  call: () => Promise<Answer>,
  waitMs: number,
): Promise<Answer> {
  await new Promise((resolve) => setTimeout(resolve, waitMs));
  scheduledCalls.delete(method);
  return throttle(method, call);
}
