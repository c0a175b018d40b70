/**
 * Runs a job outside of a request, such as the callback of a timer. Logs errors, for example if the disk is
 * full, because an uncaught error would end the back end.
 */
export function runInBackground(job: () => void): void {
  try {
    job();
  } catch (error) {
    console.error('A background job failed:', error);
  }
}

/** Runs a job at regular intervals. After an error, it runs again at the next interval. */
export function runEvery(intervalMs: number, job: () => void): void {
  setInterval(() => runInBackground(job), intervalMs).unref();
}
