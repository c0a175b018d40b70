import { createHmac, randomInt } from 'node:crypto';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { day } from '../clock';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { secretOf } from '../storage/secretOf';
import type { Collection, Index } from '../storage/store';
import type { WithMessenger } from '../stores';
import { mostPins } from './pins';

export interface Order {
  num: string;
  userId: number;
  product: string;
  at: number;
  paidAt?: number;
  /** Stands for the buyer's phone number, by which he is known again after he has deleted his account. */
  buyer?: string;
}

interface Product {
  titles: { zh: string; en: string };
  membership?: { months: number; level: number };
  coins?: number;
  pin?: boolean;
}

/** For newcomers, once in a lifetime. */
export const newcomerOffer = 'Quon_vip_disc_1';
const newcomerFor = 7 * day;

const coinPacks = [1, 6, 49, 74, 130, 222];

const member = (months: number, level: number, coins: number): Product => ({
  titles: { zh: `开通会员${months}个月`, en: months === 1 ? 'One month of VIP' : `${months} months of VIP` },
  membership: { months, level },
  coins,
});

const memberships: Record<string, Product> = {
  Quon_vip_auto_1: member(1, 1, 12),
  Quon_vip_auto_2: member(3, 2, 42),
  Quon_vip_auto_3: member(12, 3, 180),
  [newcomerOffer]: member(1, 1, 0),
};

/** The name of a product alone says what it brings. */
function findProduct(name: string): Product | undefined {
  const coins = coinPacks.find((pack) => name === `quon_coin_${pack}`);
  if (coins) return { titles: { zh: '充值火花', en: 'Sparks top-up' }, coins };
  if (name === 'quon_shadow') return { titles: { zh: '购买Quon线索', en: 'Quon Pin' }, pin: true };
  return Object.hasOwn(memberships, name) ? memberships[name] : undefined;
}

/** What people buy for money. Paying is the business of the payment services. */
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
    this.check(userId, product);
    const num = `${now()}${randomInt(1e6, 1e7)}`;
    return this.orders.put(num, { num, userId, product, at: now(), buyer: this.buyerOf(userId) });
  }

  /** How long the offer for newcomers still holds for this person: no member, and never bought a membership. */
  newcomerTimeLeft(userId: number): number {
    const { memberships, users, now } = this.backend;
    const wasBought = ({ paidAt, product }: Order) => paidAt && findProduct(product)?.membership;
    const earlier = [...this.byUser.of(userId), ...this.byBuyer.of(this.buyerOf(userId))];
    if (memberships.of(userId) || earlier.some(wasBought)) return 0;
    return Math.max(users.get(userId)!.registeredAt + newcomerFor - now(), 0);
  }

  isPaid(userId: number, num: string): boolean {
    const order = this.orders.get(num);
    return order?.userId === userId && order.paidAt !== undefined;
  }

  /**
   * The payment service's word that the money is there. Hands over the goods, once. Refuses money for what the
   * buyer may not have any more: of several orders that were open side by side, the first one paid counts.
   */
  paid(num: string): boolean {
    const order = this.orders.get(num);
    if (!order) return false;
    if (order.paidAt === undefined) {
      this.check(order.userId, order.product);
      this.orders.patch(num, { paidAt: this.backend.now() });
      this.handOver(order);
    }
    return true;
  }

  private buyerOf(userId: number): string {
    const { phone } = this.backend.users.get(userId)!;
    return createHmac('sha256', this.secret).update(phone).digest('base64url');
  }

  private check(userId: number, product: string): void {
    const goods = findProduct(product);
    if (!goods) throw invalidArgument('商品不存在', 'Product not found');
    if (product === newcomerOffer && !this.newcomerTimeLeft(userId))
      throw failedPrecondition('该优惠仅限新人购买一次', 'New users can buy this offer once');
    if (goods.pin && this.backend.pins.countOf(userId) >= mostPins)
      throw failedPrecondition(`最多拥有${mostPins}个Quon线索`, `You can own up to ${mostPins} Quon Pins`);
  }

  private handOver({ userId, product }: Order): void {
    const { memberships, balances, pins, messenger } = this.backend;
    const { titles, membership, coins, pin } = findProduct(product)!;
    if (membership) memberships.extend(userId, membership.months, membership.level, product);
    if (coins) balances.move(userId, coins, titles);
    if (pin) pins.add(userId);
    if (membership) messenger.command(userId, CmdType.PayMember);
    if (coins) messenger.command(userId, CmdType.PayCoin);
    if (pin) messenger.command(userId, CmdType.PayShadow);
  }
}
