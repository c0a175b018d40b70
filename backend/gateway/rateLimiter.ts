import { type Clock, minute } from '../clock';

/** Slows down guessing and flooding: whoever did something too often in a while has to wait. */
export class RateLimiter {
  private readonly counts = new Map<string, { count: number; since: number }>();

  constructor(
    private readonly now: Clock,
    private readonly allowed = 10,
    private readonly window = 10 * minute,
  ) {}

  allows(name: string): boolean {
    const known = this.counts.get(name);
    if (known && known.since + this.window < this.now()) this.counts.delete(name);
    return (this.counts.get(name)?.count ?? 0) < this.allowed;
  }

  count(name: string): void {
    const known = this.counts.get(name) ?? { count: 0, since: this.now() };
    this.counts.set(name, { ...known, count: known.count + 1 });
  }

  /** It wasn't one of those that count. */
  takeBack(name: string): void {
    const known = this.counts.get(name);
    if (known) this.counts.set(name, { ...known, count: known.count - 1 });
  }
}
