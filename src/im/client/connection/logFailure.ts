import type { Log } from '../ports';

/** Names an error without its text, which could hold what the log must not. */
export function errorType(error: unknown): string {
  return error instanceof Error ? error.name : typeof error;
}

/** Runs work that nobody waits for; a failure ends in the log. */
export async function logFailure(log: Log, text: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.error(text + errorType(error));
  }
}
