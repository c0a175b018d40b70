import type { Log } from '../ports';

/**
 * Returns the error's name for the log. The error's message isn't logged, because it could contain private
 * data.
 */
export function errorType(error: unknown): string {
  return error instanceof Error ? error.name : typeof error;
}

/** Runs an operation and logs its error. Never rejects, so callers don't have to wait for it. */
export async function logFailure(log: Log, text: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.error(text + errorType(error));
  }
}
