import { observable, runInAction } from 'mobx';
import { Backoff } from '@/api/client/Backoff';
import { Product } from '@/api/client/product';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { serverNow } from '@/device/serverClock';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { OpenOrders, type StoredOrder } from './OpenOrders';
import { PaidOrderDialogs } from './PaidOrderDialogs';
import { type PaymentMethod, paymentServices } from './paymentServices';

/**
 * Payment services report a payment within this time. An order that is still unpaid afterwards has expired.
 */
const MAX_PENDING_MS = 25 * 60 * 60 * 1000;

/**
 * - `paid`: the server has confirmed the payment.
 * - `pending`: the user may have paid, but the server hasn't confirmed it yet.
 * - `unpaid`: the user can still pay.
 * - `void`: the user can't pay any more.
 */
type OrderState = 'paid' | 'pending' | 'unpaid' | 'void';

/**
 * Lets the user buy products, which the server delivers after the payment. Open orders are stored on the
 * phone, so that the app can prevent double payments even after a restart.
 */
export class Purchases {
  /**
   * The last order that the server has confirmed as paid. A page that sells this order's product observes the
   * value and closes.
   */
  readonly lastPaidOrder = observable.box<StoredOrder>(undefined, { deep: false });
  private readonly orders: OpenOrders;
  private readonly dialogs: PaidOrderDialogs;
  private readonly action: BlockingAction;

  /** Checks the orders repeatedly until the server has answered for all of them. */
  private readonly polling = new SingleFlight(async () => {
    const backoff = new Backoff();
    do await backoff.wait();
    while (!this.signal.aborted && (await this.checkOrders()).length > 0);
  });

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    const { currentUser, reportError, store } = services;
    this.orders = new OpenOrders(store, currentUser.unsentKey('open_order'));
    this.dialogs = new PaidOrderDialogs(services, signal, this.orders);
    this.action = new BlockingAction(reportError);
  }

  /**
   * Lets the user pay for a product, and shows them the result. To prevent double payments, no order is
   * created while an earlier order of the same product is pending, or while the user hasn't seen the
   * confirmation of a paid order.
   */
  async buy(method: PaymentMethod, product: string): Promise<void> {
    const payment = await this.action.run(async () => {
      const pending = await this.refreshOrdersOf(product);
      const canOrder = pending.length === 0 && !this.dialogs.nextOrder;
      return canOrder ? this.createOrder(method, product) : undefined;
    });
    if (!payment) return;
    const result = await payment.pay();
    if (result === 'paid') await this.orders.markPaid(payment.orderNumber, 'phone');
    if (result === 'canceled' || this.signal.aborted) return;
    await this.action.run(() => this.refreshOrdersOf(product));
  }

  /**
   * Asks the server which open orders are paid, and shows a dialog for each paid one. Returns the orders that
   * are still pending. They are checked again in the background until none is left.
   */
  async refresh(): Promise<StoredOrder[]> {
    const pending = await this.checkOrders();
    if (pending.length > 0) this.polling.run().catch(this.services.reportError);
    return pending;
  }

  private async checkOrders(): Promise<StoredOrder[]> {
    const unconfirmed = this.orders.all.filter(({ paidBy }) => paidBy !== 'server');
    const states = await Promise.all(unconfirmed.map((order) => this.checkOrder(order)));
    this.dialogs.showAll();
    return unconfirmed.filter((_, index) => states[index] === 'pending');
  }

  /**
   * Refreshes all orders, and returns the pending ones of this product. Tells the user if a payment isn't
   * confirmed yet.
   */
  private async refreshOrdersOf(product: string): Promise<StoredOrder[]> {
    const pending = (await this.refresh()).filter((order) => order.product === product);
    const isProbablyPaid = pending.some(({ paidBy }) => paidBy === 'phone');
    if (isProbablyPaid) showToast(t('paymentBeingConfirmed'));
    return pending;
  }

  private async createOrder(method: PaymentMethod, product: string) {
    const payment = await paymentServices[method].prepare(this.services.device, product);
    if (payment) {
      await this.orders.add({ way: method, product, number: payment.orderNumber, at: serverNow() });
    }
    return payment;
  }

  private async checkOrder(order: StoredOrder): Promise<OrderState> {
    const state = stateOf(order, await fetchAnswer(order));
    if (state === 'paid') await this.onPaid(order);
    if (state === 'void') await this.orders.remove(order.number);
    return state;
  }

  private async onPaid(order: StoredOrder): Promise<void> {
    runInAction(() => this.lastPaidOrder.set(order));
    // Removes the cached offer for new users, which is available only once.
    void Product.removeCachedActivityList();
    await this.orders.markPaid(order.number, 'server');
  }
}

function stateOf({ at, paidBy }: StoredOrder, answer: Answer): OrderState {
  if (answer === 'none') return 'pending';
  if (answer === 'paid') return 'paid';
  if (serverNow() - at > MAX_PENDING_MS) return 'void';
  // The phone often reports a payment earlier than the server.
  if (paidBy === 'phone') return 'pending';
  return answer === 'unknown order' ? 'void' : 'unpaid';
}

type Answer = 'paid' | 'unpaid' | 'unknown order' | 'none';

/** Asks the server about an order. Resolves to 'none' if the server doesn't answer. */
async function fetchAnswer({ way, number }: StoredOrder): Promise<Answer> {
  let isMissing = false;
  const reply = await paymentServices[way].query(number, () => {
    isMissing = true;
  });
  if (reply) return reply.isPaid ? 'paid' : 'unpaid';
  return isMissing ? 'unknown order' : 'none';
}

export const purchasesOf = sessionScoped((services, signal) => new Purchases(services, signal));
