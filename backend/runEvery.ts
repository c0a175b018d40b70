/**
 * Runs a job at regular intervals. An error, for example because the disk is full, is logged and doesn't end
 * the back end. The job then runs again at the next interval.
 */
export function runEvery(intervalMs: number, job: () => void): void {
  const run = () => {
    try {
      job();
    } catch (error) {
      console.error('A regular job failed:', error);
    }
  };
  setInterval(run, intervalMs).unref();
}
