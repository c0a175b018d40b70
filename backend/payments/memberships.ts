import type { Clock } from '../clock';
import type { Collection, Store } from '../storage/store';

export interface Membership {
  level: number;
  until: number;
  /** The product that the user has bought most recently. */
  product: string;
}

export class Memberships {
  private readonly memberships: Collection<Membership>;

  constructor(
    store: Store,
    private readonly now: Clock,
  ) {
    this.memberships = store.collection('memberships');
  }

  /** The current membership. Undefined if there is none, or if it has ended. */
  current(userId: number): Membership | undefined {
    const membership = this.memberships.get(userId);
    return membership && membership.until > this.now() ? membership : undefined;
  }

  levelOf(userId: number): number {
    return this.current(userId)?.level ?? 0;
  }

  end(userId: number): void {
    if (this.current(userId)) this.memberships.patch(userId, { until: this.now() });
  }

  /**
   * Extends the current membership, or starts a new one. It lasts until the end of its last day, because the
   * app shows the expiration as a date.
   */
  extend(
    userId: number,
    { months, level, product }: { months: number; level: number; product: string },
  ): Membership {
    const current = this.current(userId);
    const until = new Date(current?.until ?? this.now());
    until.setMonth(until.getMonth() + months);
    until.setHours(23, 59, 59, 999);
    return this.memberships.put(userId, {
      level: Math.max(level, current?.level ?? 0),
      until: until.getTime(),
      product,
    });
  }
}
