import type { DescMethodUnary } from '@bufbuild/protobuf';
import { apiEnvironment } from './environment';

/** In ms. */
const PAUSE = 3000;

const starts = new Map<DescMethodUnary, { token: string; time: number }>();
const waiting = new Map<DescMethodUnary, Promise<unknown>>();

/**
 * Lets one call of a method start per pause. The others share one that starts then, so that nobody misses what has changed
 * meanwhile. The start counts, not the end: a call that fails holds back the next one too. A new session begins anew,
 * since what the last one fetched is gone.
 */
export function throttle<Answer>(method: DescMethodUnary, call: () => Promise<Answer>): Promise<Answer> {
  const { token } = apiEnvironment().session;
  const [time, last] = [performance.now(), starts.get(method)];
  const left = last?.token === token ? last.time + PAUSE - time : 0;
  if (left <= 0) {
    starts.set(method, { token, time });
    return call();
  }
  const next =
    waiting.get(method) ??
    new Promise((resolve) => setTimeout(resolve, left)).then(() => {
      waiting.delete(method);
      return throttle(method, call);
    });
  waiting.set(method, next);
  return next as Promise<Answer>;
}
