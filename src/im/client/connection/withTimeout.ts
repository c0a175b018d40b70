import type { Clock, Timer } from '../ports';

class TimeoutError extends Error {
  override name = 'TimeoutError';
}

/** The result of the work, unless it takes longer than allowed. */
export async function withTimeout<T>(
  clock: Clock,
  ms: number,
  work: Promise<T>,
  message = `No answer within ${ms} ms`,
): Promise<T> {
  let timer: Timer | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = clock.setTimeout(() => reject(new TimeoutError(message)), ms);
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    clock.clearTimeout(timer);
  }
}
