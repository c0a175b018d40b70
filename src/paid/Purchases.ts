import { observable, runInAction } from 'mobx';
import { Backoff } from '@/api/client/Backoff';
import { Product } from '@/api/client/product';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { serverNow } from '@/device/serverClock';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { OpenOrders, type StoredOrder } from './OpenOrders';
import { type PaymentMethod, paymentServices } from './paymentServices';

/**
 * After this time, payment services no longer notify the server. An order without a payment was never paid.
 */
const MAX_PENDING_MS = 25 * 60 * 60 * 1000;
/** The server usually delivers the product within this time after the payment. */
const DELIVERY_MS = 2000;

/**
 * Sells products, such as "quon_shadow", which the server delivers after the payment. Orders are stored until
 * the user knows whether they are paid, so that nobody pays twice, even if the app is closed during a
 * payment.
 */
export class Purchases {
  /**
   * The last order that the server has confirmed as paid. Pages that sell its product close when this
   * changes.
   */
  readonly lastPaidOrder = observable.box<StoredOrder>(undefined, { deep: false });
  private readonly orders: OpenOrders;
  private readonly action: BlockingAction;
  /** The number of the paid order whose dialog is open. */
  private announcedNumber = '';

  /** Repeats `refresh` until the server has answered for all orders. */
  private readonly polling = new SingleFlight(async () => {
    const backoff = new Backoff();
    do await backoff.wait();
    while (!this.signal.aborted && (await this.refresh()).length > 0);
  });

  /** Shows a dialog for each paid order, one after the other. */
  private readonly announcing = new SingleFlight(async () => {
    await new Promise((resolve) => setTimeout(resolve, DELIVERY_MS));
    let order = this.findUnannounced();
    while (order && !this.signal.aborted) {
      await this.announce(order);
      order = this.findUnannounced();
    }
  });

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    const { currentUser, reportError, store } = services;
    this.orders = new OpenOrders(store, currentUser.unsentKey('open_order'));
    this.action = new BlockingAction(reportError);
  }

  /** Lets the user pay for a product, and shows them the result. */
  async buy(method: PaymentMethod, product: string): Promise<void> {
    const payment = await this.action.run(async () => {
      const canOrder = await this.checkOpenOrders(product);
      return canOrder ? this.createOrder(method, product) : undefined;
    });
    if (!payment) return;
    const result = await payment.pay();
    if (result === 'paid') await this.orders.markPaid(payment.orderNumber, 'phone');
    if (result === 'cancelled' || this.signal.aborted) return;
    await this.action.run(() => this.checkOpenOrders(product));
  }

  /**
   * Asks the server which open orders are paid, and shows a dialog for each paid one. Returns the orders that
   * are still pending. The app checks them again later.
   */
  async refresh(): Promise<StoredOrder[]> {
    const unconfirmed = this.orders.all.filter(({ paidBy }) => paidBy !== 'server');
    const statuses = await Promise.all(unconfirmed.map((order) => this.checkPayment(order)));
    const pending = unconfirmed.filter((_, index) => statuses[index] === 'pending');
    if (pending.length > 0) this.polling.run().catch(this.services.reportError);
    if (this.findUnannounced()) this.announcing.run().catch(this.services.reportError);
    return pending;
  }

  private findUnannounced(): StoredOrder | undefined {
    return this.orders.all.find(
      ({ paidBy, number }) => paidBy === 'server' && number !== this.announcedNumber,
    );
  }

  /**
   * Returns whether the user may order this product now. This isn't allowed while an earlier order of the
   * same product is pending, or while the user doesn't know yet that an order has been paid.
   */
  private async checkOpenOrders(product: string): Promise<boolean> {
    const pending = (await this.refresh()).filter((order) => order.product === product);
    const isProbablyPaid = pending.some(({ paidBy }) => paidBy);
    if (isProbablyPaid) showToast(t('paymentBeingConfirmed'));
    return pending.length === 0 && !this.findUnannounced();
  }

  private async createOrder(method: PaymentMethod, product: string) {
    const payment = await paymentServices[method].prepare(this.services.device, product);
    if (payment) {
      await this.orders.add({ way: method, product, number: payment.orderNumber, at: serverNow() });
    }
    return payment;
  }

  /**
   * Asks the server whether an order is paid. It is pending if the server doesn't answer, or if only the
   * phone has reported a payment so far.
   */
  private async checkPayment(order: StoredOrder): Promise<'paid' | 'unpaid' | 'pending'> {
    const { way, number, at, paidBy } = order;
    let isMissing = false;
    const reply = await paymentServices[way].query(number, () => {
      isMissing = true;
    });
    if (reply?.isPaid) {
      runInAction(() => this.lastPaidOrder.set(order));
      // The offer for new users is available only once.
      void Product.removeCachedActivityList();
      await this.orders.markPaid(number, 'server');
      return 'paid';
    }
    const hasExpired = isMissing || (reply !== undefined && serverNow() - at > MAX_PENDING_MS);
    if (hasExpired) {
      await this.orders.remove(number);
      return 'unpaid';
    }
    return !reply || paidBy === 'phone' ? 'pending' : 'unpaid';
  }

  private async announce({ number, product }: StoredOrder): Promise<void> {
    const delivery = await this.fetchDelivery(product);
    this.announcedNumber = number;
    await showTipDialog(delivery ?? t('paymentCompletedHint'), { title: t('paymentCompleted') });
    await this.orders.remove(number);
    this.announcedNumber = '';
    if (!delivery) this.retryDelivery(product).catch(this.services.reportError);
  }

  /** Refreshes the account again now and, if that fails, once more when the server answers. */
  private async retryDelivery(product: string): Promise<void> {
    if (await this.fetchDelivery(product)) return;
    await new Backoff().wait();
    if (!this.signal.aborted) await this.fetchDelivery(product);
  }

  /**
   * Refreshes the part of the account that the product changes, and returns a text about it, such as the new
   * balance. Resolves to undefined if the product isn't delivered yet or the server doesn't answer.
   */
  private async fetchDelivery(product: string): Promise<string | undefined> {
    const { currentUser } = this.services;
    if (product.startsWith('quon_coin')) {
      const reply = await Product.getCoin();
      return reply && `${t('balance')} ${Math.floor(reply.coin)} ${t('sparks')}`;
    }
    if (product === 'quon_shadow') {
      if (!(await currentUser.refreshCurrentUserIfSet())) return undefined;
      const { pinCount } = currentUser;
      return pinCount > 0 ? t('pinsOwned', { x: pinCount }) : undefined;
    }
    if (!(await currentUser.refreshMemberInfo())) return undefined;
    const { valid, expireTime } = currentUser.membership;
    return valid ? t('vipExpires', { x: expireTime }) : undefined;
  }
}

export const purchasesOf = sessionScoped((services, signal) => new Purchases(services, signal));
