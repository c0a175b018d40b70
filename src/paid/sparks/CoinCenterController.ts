import { makeAutoObservable } from 'mobx';
import { Product } from '@/api/client/product';
import { CachedQuery } from '@/app/CachedQuery';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { Checkout } from '../Checkout';
import type { PayWay } from '../paymentServices';

/** In yuan; whoever buys more gets some on top. */
export const packages: readonly SparkPackage[] = [
  { product: 'quon_coin_1', price: 1, bonus: 0 },
  { product: 'quon_coin_6', price: 6, bonus: 0 },
  { product: 'quon_coin_49', price: 45, bonus: 4 },
  { product: 'quon_coin_74', price: 68, bonus: 6 },
  { product: 'quon_coin_130', price: 118, bonus: 12 },
  { product: 'quon_coin_222', price: 198, bonus: 24 },
];

export interface SparkPackage {
  product: string;
  price: number;
  bonus: number;
}

/** What the account has in Sparks, and how it gets more. */
export class CoinCenterController implements PageController {
  readonly checkout: Checkout;
  selected = packages[0]!;
  readonly query = new CachedQuery(Product.getCoin);
  private chosenWay?: PayWay;

  constructor(private readonly services: Services) {
    this.checkout = new Checkout(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.checkout.ready();
    void this.query.load();
  }

  /** Whole Sparks, as the server said last; nothing before it ever did. */
  get balance(): number | undefined {
    const { store, currentUser } = this.services;
    const key = currentUser.userKey('_spark_balance');
    return store.has(key) ? Math.floor(store.getDouble(key)) : undefined;
  }

  get payWay(): PayWay {
    return this.chosenWay ?? (this.checkout.hasWeChat ? 'wechat' : 'alipay');
  }

  selectPackage(selected: SparkPackage): void {
    this.selected = selected;
  }

  choosePayMethod(way: PayWay): void {
    this.chosenWay = way;
  }

  async buySparks(): Promise<void> {
    await this.checkout.pay(this.payWay, this.selected.product);
  }
}
