import type { Clock } from '../ports';

/**
 * If more time than this has passed since the last call of `now`, the phone was asleep, or its clock was changed.
 * The excess doesn't count.
 */
const MAX_STEP_MS = 5_000;

/**
 * A clock that runs only while the app is in the foreground and online. While something waits for a timeout, call
 * `now` at least every `MAX_STEP_MS`.
 */
export class ActiveTime {
  private activeMs = 0;
  private isRunning = true;
  private lastReadAt = 0;

  constructor(private readonly clock: Clock) {}

  /** In milliseconds. */
  now(): number {
    const time = this.clock.now();
    const passedMs = Math.min(Math.max(0, time - this.lastReadAt), MAX_STEP_MS);
    this.lastReadAt = time;
    if (this.isRunning) this.activeMs += passedMs;
    return this.activeMs;
  }

  setRunning(isRunning: boolean): void {
    this.now();
    this.isRunning = isRunning;
  }
}
