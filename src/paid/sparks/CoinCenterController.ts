import { makeAutoObservable } from 'mobx';
import { Product } from '@/api/client/product';
import { CachedQuery } from '@/app/CachedQuery';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { Checkout } from '../Checkout';
import type { PaymentMethod } from '../paymentServices';

export interface SparkPackage {
  product: string;
  /**
   * The price in yuan. The package contains the same number of Sparks (the app's currency), plus the bonus.
   */
  price: number;
  bonus: number;
}

export const packages: readonly SparkPackage[] = [
  { product: 'quon_coin_1', price: 1, bonus: 0 },
  { product: 'quon_coin_6', price: 6, bonus: 0 },
  { product: 'quon_coin_49', price: 45, bonus: 4 },
  { product: 'quon_coin_74', price: 68, bonus: 6 },
  { product: 'quon_coin_130', price: 118, bonus: 12 },
  { product: 'quon_coin_222', price: 198, bonus: 24 },
];

/** Shows the user's balance of Sparks (the app's currency), and sells more. */
export class CoinCenterController implements PageController {
  readonly checkout: Checkout;
  selected = packages[0]!;
  readonly query = new CachedQuery(Product.getCoin);
  private selectedMethod?: PaymentMethod;

  constructor(private readonly services: Services) {
    this.checkout = new Checkout(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    this.checkout.ready();
    void this.query.load();
  }

  /** The last known balance, rounded down. Undefined if it was never loaded. */
  get balance(): number | undefined {
    const { store, currentUser } = this.services;
    const key = currentUser.userKey('_spark_balance');
    return store.has(key) ? Math.floor(store.getDouble(key)) : undefined;
  }

  get paymentMethod(): PaymentMethod {
    return this.selectedMethod ?? (this.checkout.hasWeChat ? 'wechat' : 'alipay');
  }

  selectPackage(selected: SparkPackage): void {
    this.selected = selected;
  }

  choosePayMethod(method: PaymentMethod): void {
    this.selectedMethod = method;
  }

  async buySparks(): Promise<void> {
    await this.checkout.pay(this.paymentMethod, this.selected.product);
  }
}
