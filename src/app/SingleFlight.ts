/**
 * Prevents an operation from running twice at the same time. Calls during a run return the result of that
 * run.
 */
export class SingleFlight<Result, Args extends unknown[] = []> {
  private running?: Promise<Result>;

  constructor(private readonly work: (...args: Args) => Promise<Result>) {}

  get isRunning(): boolean {
    return this.running !== undefined;
  }

  run(...args: Args): Promise<Result> {
    if (this.running) return this.running;
    const running = this.work(...args).finally(() => {
      if (this.running === running) this.forget();
    });
    this.running = running;
    return running;
  }

  /** Makes the next call to `run` start the operation again, even if it is still running. */
  forget(): void {
    this.running = undefined;
  }
}
