import { observable, runInAction } from 'mobx';
import { Product } from '@/api/client/product';
import { Backoff } from '@/api/client/untilReachable';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { serverNow } from '@/device/serverClock';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { type OpenOrder, OpenOrders } from './OpenOrders';
import { type PayWay, paymentServices } from './paymentServices';

/** In ms: payment services repeat their notice for so long. What the server hasn't heard of by then was never paid. */
const NOTICES_END = 25 * 60 * 60 * 1000;
/** In ms: by then the page mostly shows what was bought. */
const TOLD_AFTER = 2000;

/** What the user buys for money, such as "quon_shadow". The goods come by a message of the back end. */
export class Purchases {
  /** The order that was confirmed last: the page that sold it closes, however long that took. */
  readonly sold = observable.box<OpenOrder>(undefined, { deep: false });
  private readonly orders: OpenOrders;
  /** One thing is bought at a time, whatever else is tapped meanwhile. */
  private readonly action: BlockingAction;
  /** The number of the order that a dialog tells of just now: a notification may lead the user on before he closes that. */
  private shown = '';

  /** The server mostly hears of a payment within seconds. On a dead line it tells once that is back. */
  private readonly following = new SingleFlight(async () => {
    const backoff = new Backoff();
    do await backoff.wait();
    while (!this.signal.aborted && (await this.refresh()).length > 0);
  });

  private readonly telling = new SingleFlight(async () => {
    await new Promise((resolve) => setTimeout(resolve, TOLD_AFTER));
    for (let order = this.untold; order && !this.signal.aborted; order = this.untold) await this.tell(order);
  });

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    const { currentUser, reportError, store } = services;
    this.orders = new OpenOrders(store, currentUser.unsentKey('open_order'));
    this.action = new BlockingAction(reportError);
  }

  /** Lets the user pay for a product, and tells him what has become of that. */
  async buy(way: PayWay, product: string): Promise<void> {
    const payment = await this.action.run(async () =>
      (await this.settle(product)) ? this.order(way, product) : undefined,
    );
    if (!payment) return;
    const isPaid = await payment.pay();
    if (isPaid) await this.orders.notePaid(payment.orderNumber, 'phone');
    if (isPaid !== false && !this.signal.aborted) await this.action.run(() => this.settle(product));
  }

  /**
   * Looks after orders of whose payment nobody has heard: the app was closed, or the payment service fell silent. Gives
   * those for which the server's word is awaited.
   */
  async refresh(): Promise<OpenOrder[]> {
    const unpaid = this.orders.all.filter(({ paidBy }) => paidBy !== 'server');
    const areAwaited = await Promise.all(unpaid.map((order) => this.ask(order)));
    const awaited = unpaid.filter((_, index) => areAwaited[index]);
    if (awaited.length > 0) this.following.run().catch(this.services.reportError);
    if (this.untold) this.telling.run().catch(this.services.reportError);
    return awaited;
  }

  /** Paid, and its user hasn't read that yet. */
  private get untold(): OpenOrder | undefined {
    return this.orders.all.find(({ paidBy, number }) => paidBy === 'server' && number !== this.shown);
  }

  /**
   * Tells the user how his payments stand. False while one is in the way of another for this product: nobody pays twice
   * because there was no word of the first time, and what turns out to be paid he hears before he buys anything else.
   */
  private async settle(product: string): Promise<boolean> {
    const awaited = (await this.refresh()).filter((order) => order.product === product);
    if (awaited.some(({ paidBy }) => paidBy)) showToast(t('paymentBeingConfirmed'));
    return awaited.length === 0 && !this.untold;
  }

  private async order(way: PayWay, product: string) {
    const payment = await paymentServices[way].prepare(this.services.device, product);
    if (payment) await this.orders.add({ way, product, number: payment.orderNumber, at: serverNow() });
    return payment;
  }

  /** True while the server's word is awaited: it doesn't answer, or hasn't heard yet what the phone has. */
  private async ask(order: OpenOrder): Promise<boolean> {
    const { way, number, at, paidBy } = order;
    let isGone = false;
    const reply = await paymentServices[way].query(number, () => {
      isGone = true;
    });
    if (reply?.isPaid) {
      runInAction(() => this.sold.set(order));
      void Product.removeCachedActivityList();
      await this.orders.notePaid(number, 'server');
      return false;
    }
    if (reply) isGone = serverNow() - at > NOTICES_END;
    if (isGone) await this.orders.remove(number);
    return !isGone && (!reply || paidBy === 'phone');
  }

  private async tell({ number, product }: OpenOrder): Promise<void> {
    const goods = await this.findGoods(product);
    this.shown = number;
    await showTipDialog(goods ?? t('paymentCompletedHint'), { title: t('paymentCompleted') });
    await this.orders.remove(number);
    this.shown = '';
    if (!goods) this.awaitGoods(product).catch(this.services.reportError);
  }

  /** Perhaps they have come meanwhile. On a dead line they show once the server answers again. */
  private async awaitGoods(product: string): Promise<void> {
    if (await this.findGoods(product)) return;
    await new Backoff().wait();
    if (!this.signal.aborted) await this.findGoods(product);
  }

  /** What the money has brought; nothing as long as it isn't there. */
  private async findGoods(product: string): Promise<string | undefined> {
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
