import { Backoff } from '@/api/client/Backoff';
import { Product } from '@/api/client/product';
import { navigator } from '@/app/navigation/Navigator';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { t, tCount } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showTipBanner } from '@/ui_kit/feedback/overlay';
import type { OpenOrders, StoredOrder } from './OpenOrders';

/** The server usually delivers the product within this time after the payment. */
const DELIVERY_MS = 2000;

/**
 * Shows a dialog for each order that the server has confirmed as paid, one after the other. If the user has
 * gone to another page in the meantime, a message at the bottom of the screen replaces the dialog.
 */
export class PaidOrderDialogs {
  /** The number of the order whose dialog was opened last. */
  private shownNumber = '';

  private readonly showing = new SingleFlight(async () => {
    const routeName = navigator.currentRouteName;
    await new Promise((resolve) => setTimeout(resolve, DELIVERY_MS));
    while (this.nextOrder && !this.signal.aborted) await this.show(this.nextOrder, routeName);
  });

  constructor(
    private readonly services: Services,
    private readonly signal: AbortSignal,
    private readonly orders: OpenOrders,
  ) {}

  /** The first paid order whose dialog the user hasn't seen yet. */
  get nextOrder(): StoredOrder | undefined {
    return this.orders.all.find(({ paidBy, number }) => paidBy === 'server' && number !== this.shownNumber);
  }

  showAll(): void {
    if (this.nextOrder) this.showing.run().catch(this.services.reportError);
  }

  private async show({ number, product }: StoredOrder, routeName: string): Promise<void> {
    const deliveryMessage = await this.refreshPurchased(product);
    if (this.signal.aborted) return;
    this.shownNumber = number;
    const title = t('paymentCompleted');
    const message = deliveryMessage ?? t('paymentCompletedHint');
    if (navigator.currentRouteName === routeName) await showTipDialog(message, { title });
    else showTipBanner(title, message);
    await this.orders.remove(number);
    if (!deliveryMessage) this.retryRefresh(product).catch(this.services.reportError);
  }

  /**
   * Checks again immediately whether the product is delivered. If it isn't, checks once more after a while.
   * The pages that show the user's balance or membership update themselves.
   */
  private async retryRefresh(product: string): Promise<void> {
    if (await this.refreshPurchased(product)) return;
    await new Backoff().wait();
    if (!this.signal.aborted) await this.refreshPurchased(product);
  }

  /**
   * Reloads what the user has bought (Sparks, pins or the membership), and returns a message about it, such
   * as the new balance. Resolves to undefined if the server doesn't answer, or if the user still has no pins
   * or membership.
   */
  private async refreshPurchased(product: string): Promise<string | undefined> {
    const { currentUser } = this.services;
    const areSparks = product.startsWith('quon_coin');
    if (areSparks) {
      const reply = await Product.getCoin();
      if (!reply) return undefined;
      const balance = Math.floor(reply.coin);
      return `${t('balance')} ${balance} ${tCount(balance, 'spark', 'sparks')}`;
    }
    const isPin = product === 'quon_shadow';
    if (isPin) {
      if (!(await currentUser.refreshCurrentUserIfSet())) return undefined;
      const { pinCount } = currentUser;
      return pinCount > 0 ? t('pinsOwned', { x: pinCount }) : undefined;
    }
    if (!(await currentUser.refreshMemberInfo())) return undefined;
    const { valid, expireTime } = currentUser.membership;
    return valid ? t('vipExpires', { x: expireTime }) : undefined;
  }
}
