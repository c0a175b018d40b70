import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import type { PayWay } from './paymentServices';

/** A stored format. */
export interface OpenOrder {
  way: PayWay;
  number: string;
  product: string;
  /** When it was made. */
  at: number;
  /** Who says that it is paid. The phone may be wrong, and may know it before the server does. */
  paidBy?: 'phone' | 'server';
}

/** An account's orders, each until its user has read that it is paid: the app may be closed before. */
export class OpenOrders {
  constructor(
    private readonly store: KeyValueStore,
    private readonly key: UnsentKey,
  ) {}

  get all(): OpenOrder[] {
    const stored = this.store.readJson<OpenOrder[] | Omit<OpenOrder, 'at'>>(this.key, []);
    // Older versions of the app kept only the last one, without its time.
    return Array.isArray(stored) ? stored : [{ at: 0, ...stored }];
  }

  add(order: OpenOrder): Promise<unknown> {
    return this.save([...this.all, order]);
  }

  /** What the server says stands, whatever the phone says later. */
  notePaid(number: string, paidBy: 'phone' | 'server'): Promise<unknown> {
    const isMeant = (order: OpenOrder) => order.number === number && order.paidBy !== 'server';
    return this.save(this.all.map((order) => (isMeant(order) ? { ...order, paidBy } : order)));
  }

  remove(number: string): Promise<unknown> {
    return this.save(this.all.filter((order) => order.number !== number));
  }

  private save(orders: readonly OpenOrder[]): Promise<unknown> {
    const { store, key } = this;
    return orders.length > 0 ? store.setString(key, JSON.stringify(orders)) : store.remove(key);
  }
}
