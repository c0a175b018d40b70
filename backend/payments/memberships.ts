import type { Clock } from '../clock';
import type { Collection, Store } from '../storage/store';

export interface Membership {
  level: number;
  until: number;
  /** The product that was bought last. */
  product: string;
}

/** Who is a member, and until when. */
export class Memberships {
  private readonly memberships: Collection<Membership>;

  constructor(
    store: Store,
    private readonly now: Clock,
  ) {
    this.memberships = store.collection('memberships');
  }

  /** The membership in force; none once it has ended. */
  of(userId: number): Membership | undefined {
    const membership = this.memberships.get(userId);
    return membership && membership.until > this.now() ? membership : undefined;
  }

  levelOf(userId: number): number {
    return this.of(userId)?.level ?? 0;
  }

  /** Ends what is in force at once. */
  end(userId: number): void {
    if (this.of(userId)) this.memberships.patch(userId, { until: this.now() });
  }

  /** Adds months to what is left; the higher level holds. The last day, which members are told, is theirs to its end. */
  extend(userId: number, months: number, level: number, product: string): Membership {
    const current = this.of(userId);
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
