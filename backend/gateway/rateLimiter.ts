import { type Clock, minute } from '../clock';

/** Limits how often something may happen within a time window, such as attempts to guess a password. */
export class RateLimiter {
  private readonly counts = new Map<string, { count: number; since: number }>();

  constructor(
    private readonly now: Clock,
    private readonly limit = 10,
    private readonly windowMs = 10 * minute,
  ) {}

  allows(key: string): boolean {
    const counted = this.counts.get(key);
    if (counted && counted.since + this.windowMs < this.now()) this.counts.delete(key);
    return (this.counts.get(key)?.count ?? 0) < this.limit;
  }

  count(key: string): void {
    const counted = this.counts.get(key) ?? { count: 0, since: this.now() };
    this.counts.set(key, { ...counted, count: counted.count + 1 });
  }

  /** Reverts `count`, for example after the right password. */
  uncount(key: string): void {
    const counted = this.counts.get(key);
    if (counted) this.counts.set(key, { ...counted, count: counted.count - 1 });
  }
}
