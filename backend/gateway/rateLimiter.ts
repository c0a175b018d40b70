import { type Clock, MINUTE } from '../clock';

/** Limits how often something may happen within a time window, such as attempts to guess a password. */
export class RateLimiter {
  private readonly windows = new Map<string, { start: number; count: number }>();

  constructor(
    private readonly now: Clock,
    private readonly limit = 10,
    private readonly windowMs = 10 * MINUTE,
  ) {}

  allows(key: string): boolean {
    return this.windowOf(key).count < this.limit;
  }

  count(key: string): void {
    this.windowOf(key).count += 1;
  }

  /** Reverts one call of `count`, for example after a correct password. */
  uncount(key: string): void {
    const window = this.windowOf(key);
    window.count = Math.max(window.count - 1, 0);
  }

  /** The current window of a key. If the last one has expired, a new one starts. */
  private windowOf(key: string): { start: number; count: number } {
    const current = this.windows.get(key);
    if (current && current.start + this.windowMs >= this.now()) return current;
    const next = { start: this.now(), count: 0 };
    this.windows.set(key, next);
    return next;
  }
}
