import type { Log } from '../ports';

/**
 * Returns the error's name for the log. The error's message isn't logged, because it could contain private
 * data.
 */
export function errorType(error: unknown): string {
  return error instanceof Error ? error.name : typeof error;
}

/** Runs work in the background, and logs its error if it fails. */
export async function logFailure(log: Log, text: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.error(text + errorType(error));
  }
}
