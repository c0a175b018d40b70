import { createHmac, randomInt } from 'node:crypto';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { DAY } from '../clock';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { secretOf } from '../storage/secretOf';
import type { Collection, Index } from '../storage/store';
import type { WithMessenger } from '../stores';
import { MAX_PINS } from './pins';
import { findProduct, NEW_USER_OFFER } from './products';

export interface Order {
  num: string;
  userId: number;
  product: string;
  at: number;
  paidAt?: number;
  /** A hash of the buyer's phone number. It identifies buyers even after they have deleted their account. */
  buyer?: string;
}

/** What the payment service shows to the buyer. */
export interface Bill {
  titles: { zh: string; en: string };
  /** In yuan. */
  price: number;
}

const OFFER_PERIOD_MS = 7 * DAY;

/** Orders of products that users pay for with real money. External payment services handle the payments. */
export class Orders {
  private readonly orders: Collection<Order>;
  private readonly byUser: Index<Order>;
  private readonly byBuyer: Index<Order>;
  private readonly secret: Buffer;

  constructor(private readonly backend: WithMessenger) {
    this.orders = backend.store.collection('orders');
    this.byUser = this.orders.indexBy((order) => order.userId);
    this.byBuyer = this.orders.indexBy((order) => order.buyer);
    this.secret = secretOf(backend.store, 'buyers');
  }

  create(userId: number, product: string): Order {
    const { now } = this.backend;
    this.checkMayBuy(userId, product, now());
    const num = `${now()}${randomInt(1e6, 1e7)}`;
    return this.orders.put(num, { num, userId, product, at: now(), buyer: this.buyerHash(userId) });
  }

  /** Returns undefined for an unknown order. */
  getBill(num: string): Bill | undefined {
    const order = this.orders.get(num);
    const product = order && findProduct(order.product);
    return product && { titles: product.titles, price: product.priceInYuan };
  }

  /**
   * How long after `at` the user can still order the special offer. 0 if the user has a membership, or has ever
   * bought one.
   */
  offerTimeLeftMs(userId: number, at = this.backend.now()): number {
    const { memberships, users } = this.backend;
    const isPaidMembership = ({ paidAt, product }: Order) =>
      paidAt !== undefined && findProduct(product)?.membership !== undefined;
    const earlierOrders = [...this.byUser.of(userId), ...this.byBuyer.of(this.buyerHash(userId))];
    if (memberships.current(userId) || earlierOrders.some(isPaidMembership)) return 0;
    return Math.max(users.getExisting(userId).registeredAt + OFFER_PERIOD_MS - at, 0);
  }

  isPaid(userId: number, num: string): boolean {
    const order = this.orders.get(num);
    return order?.userId === userId && order.paidAt !== undefined;
  }

  /**
   * Delivers an order. The payment service calls this method when the buyer pays, and cancels the payment if
   * the call fails. Repeated calls have no effect.
   */
  confirmPayment(num: string): void {
    const order = this.orders.getExisting(num);
    if (order.paidAt !== undefined) return;
    // The user may have placed several orders for the special offer, and paid for another one since.
    this.checkMayBuy(order.userId, order.product, order.at);
    // If a part of the delivery fails, the buyer gets nothing and can pay again.
    this.backend.store.transaction(() => {
      this.deliver(order);
      this.orders.patch(num, { paidAt: this.backend.now() });
    });
  }

  private buyerHash(userId: number): string {
    const { phone } = this.backend.users.getExisting(userId);
    return createHmac('sha256', this.secret).update(phone).digest('base64url');
  }

  /** Throws an error if the product doesn't exist, or if the user may not buy it. */
  private checkMayBuy(userId: number, productName: string, orderedAt: number): void {
    const product = findProduct(productName);
    if (!product) throw invalidArgument('商品不存在', 'Product not found');
    if (productName === NEW_USER_OFFER && !this.offerTimeLeftMs(userId, orderedAt))
      throw failedPrecondition('该优惠仅限新人购买一次', 'New users can buy this offer once');
    if (product.hasPin && this.backend.pins.countOf(userId) >= MAX_PINS)
      throw failedPrecondition(`最多拥有${MAX_PINS}个Quon线索`, `You can own up to ${MAX_PINS} Quon Pins`);
  }

  private deliver({ userId, product }: Order): void {
    const { memberships, balances, pins, messenger } = this.backend;
    const { titles, membership, coins, hasPin } = findProduct(product)!;
    if (membership) {
      memberships.extend(userId, { ...membership, product });
      messenger.command(userId, CmdType.PayMember);
    }
    if (coins) {
      balances.change(userId, coins, titles);
      messenger.command(userId, CmdType.PayCoin);
    }
    if (hasPin) {
      pins.add(userId);
      messenger.command(userId, CmdType.PayShadow);
    }
  }
}
