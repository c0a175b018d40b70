import type { DescMethodUnary } from '@bufbuild/protobuf';
import { apiEnvironment } from './environment';

const INTERVAL_MS = 3000;

const lastCalls = new Map<DescMethodUnary, { token: string; startedAt: number }>();
const scheduledCalls = new Map<DescMethodUnary, Promise<unknown>>();

/**
 * Starts at most one call of a method per interval, even if calls fail. Calls that come too early are
 * combined into a single later one, so that all callers get current data. A new session isn't throttled by
 * the calls of the previous one, because it has to load everything again.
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
