import type { Clock, Timer } from '../ports';

class TimeoutError extends Error {
  override name = 'TimeoutError';
}

/** Rejects with a `TimeoutError` if the work takes longer than `ms`. The work itself isn't canceled. */
export async function withTimeout<T>(
  clock: Clock,
  ms: number,
  work: Promise<T>,
  message = `No answer within ${ms} ms`,
): Promise<T> {
  let timer: Timer | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = clock.setTimeout(() => reject(new TimeoutError(message)), ms);
  });
  try {
    return await Promise.race([work, timeout]);
  } finally {
    clock.clearTimeout(timer);
  }
}
