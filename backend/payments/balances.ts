import type { Clock } from '../clock';
import type { Language } from '../formatting';
import type { Collection, Index, Store } from '../storage/store';

/**
 * A change to a user's balance of Sparks, the app's currency. The API calls them coins. The amount is
 * negative if Sparks were spent.
 */
export interface CoinFlow {
  id: number;
  userId: number;
  at: number;
  amount: number;
  balance: number;
  titles: Record<Language, string>;
}

export class Balances {
  private readonly flows: Collection<CoinFlow>;
  private readonly byUser: Index<CoinFlow>;

  constructor(
    private readonly store: Store,
    private readonly now: Clock,
  ) {
    this.flows = store.collection('coinFlows');
    this.byUser = this.flows.indexBy((flow) => flow.userId);
  }

  balance(userId: number): number {
    return this.flowsOf(userId)[0]?.balance ?? 0;
  }

  /** Returns the changes to a user's balance, newest first. */
  flowsOf(userId: number): CoinFlow[] {
    return this.byUser.of(userId).reverse();
  }

  /** Adds `amount`, which can be negative, to the user's balance. Returns false if the balance is too low. */
  change(userId: number, amount: number, titles: Record<Language, string>, at = this.now()): boolean {
    const balance = this.balance(userId) + amount;
    if (balance < 0) return false;
    const id = this.store.nextNumber('coinFlow');
    this.flows.put(id, { id, userId, at, amount, balance, titles });
    return true;
  }
}
