import type { Log } from '../ports';

/** The error's name. Its message isn't logged, because it could contain private data. */
export function errorType(error: unknown): string {
  return error instanceof Error ? error.name : typeof error;
}

/** For background work that no caller waits for: an error is only logged. */
export async function logFailure(log: Log, text: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.error(text + errorType(error));
  }
}
