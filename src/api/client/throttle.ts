import type { DescMethodUnary } from '@bufbuild/protobuf';
import { apiEnvironment } from './environment';

const INTERVAL_MS = 3000;

const lastCalls = new Map<DescMethodUnary, { token: string; startedAt: number }>();
const scheduledCalls = new Map<DescMethodUnary, Promise<unknown>>();

/**
 * Starts at most one call of a method per interval, even if calls fail. Further calls within the interval are
 * combined into a single later one, so that all callers get current data. After a new login, the calls of the
 * previous session don't count, because everything has to be loaded again.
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
