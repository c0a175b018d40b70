import type { DescMethodUnary } from '@bufbuild/protobuf';
import { apiEnvironment } from './environment';

const INTERVAL_MS = 3000;

const lastCalls = new Map<DescMethodUnary, { token: string; time: number }>();
const queued = new Map<DescMethodUnary, Promise<unknown>>();

/**
 * Lets one call of a method start per interval. Callers that come too early share one later
 * call, so that all of them get current data. Failed calls count, too. A new session isn't
 * throttled, because the data of the last one was removed.
 */
export function throttle<Answer>(method: DescMethodUnary, call: () => Promise<Answer>): Promise<Answer> {
  const { token } = apiEnvironment().session;
  const [time, last] = [performance.now(), lastCalls.get(method)];
  const waitMs = last?.token === token ? last.time + INTERVAL_MS - time : 0;
  if (waitMs <= 0) {
    lastCalls.set(method, { token, time });
    return call();
  }
  const next =
    queued.get(method) ??
    new Promise((resolve) => setTimeout(resolve, waitMs)).then(() => {
      queued.delete(method);
      return throttle(method, call);
    });
  queued.set(method, next);
  return next as Promise<Answer>;
}
