import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import type { PaymentMethod } from './paymentServices';

/** The format in which orders are stored on the phone. */
export interface StoredOrder {
  way: PaymentMethod;
  number: string;
  product: string;
  /** When the order was created, in ms. */
  at: number;
  /**
   * Who has reported that the order is paid. The phone often reports a payment earlier, but only the server
   * is reliable.
   */
  paidBy?: 'phone' | 'server';
}

/**
 * The account's open orders. A paid order stays stored until the user has seen the confirmation, even if the
 * app is closed in the meantime.
 */
export class OpenOrders {
  constructor(
    private readonly store: KeyValueStore,
    private readonly key: UnsentKey,
  ) {}

  get all(): StoredOrder[] {
    const stored = this.store.readJson<StoredOrder[] | Omit<StoredOrder, 'at'>>(this.key, []);
    // Older versions of the app stored only the last order, without its time.
    return Array.isArray(stored) ? stored : [{ at: 0, ...stored }];
  }

  add(order: StoredOrder): Promise<unknown> {
    return this.save([...this.all, order]);
  }

  /** Stores who has reported the payment of an order. The phone can't overwrite a report from the server. */
  markPaid(number: string, paidBy: 'phone' | 'server'): Promise<unknown> {
    const canUpdate = (order: StoredOrder) => order.number === number && order.paidBy !== 'server';
    return this.save(this.all.map((order) => (canUpdate(order) ? { ...order, paidBy } : order)));
  }

  remove(number: string): Promise<unknown> {
    return this.save(this.all.filter((order) => order.number !== number));
  }

  private save(orders: readonly StoredOrder[]): Promise<unknown> {
    const { store, key } = this;
    return orders.length > 0 ? store.setString(key, JSON.stringify(orders)) : store.remove(key);
  }
}
