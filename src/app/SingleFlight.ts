/** Work that several may ask for at the same time, and that runs once for all of them, so that no two race. */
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

  /** Whoever asks next starts anew. */
  forget(): void {
    this.running = undefined;
  }
}
