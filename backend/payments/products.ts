/** Something that users buy with real money. */
interface Product {
  titles: { zh: string; en: string };
  priceInYuan: number;
  membership?: { months: number; level: number };
  /** Number of Sparks, the app's currency. */
  coins?: number;
  hasPin?: boolean;
}

/** A special offer for new users. Each user can buy it once. */
export const NEW_USER_OFFER = 'Quon_vip_disc_1';

const coinPack = (coins: number, priceInYuan: number): Product => ({
  titles: { zh: '充值火花', en: 'Spark top-up' },
  priceInYuan,
  coins,
});

interface MembershipPlan {
  months: number;
  level: number;
  coins: number;
  priceInYuan: number;
}

const membership = ({ months, level, coins, priceInYuan }: MembershipPlan): Product => ({
  titles: { zh: `开通会员${months}个月`, en: months === 1 ? 'One month of VIP' : `${months} months of VIP` },
  priceInYuan,
  membership: { months, level },
  coins,
});

/** All products, by the name that the app sends. */
const products: Record<string, Product> = {
  quon_coin_1: coinPack(1, 1),
  quon_coin_6: coinPack(6, 6),
  quon_coin_49: coinPack(49, 45),
  quon_coin_74: coinPack(74, 68),
  quon_coin_130: coinPack(130, 118),
  quon_coin_222: coinPack(222, 198),
  Quon_vip_auto_1: membership({ months: 1, level: 1, coins: 12, priceInYuan: 28 }),
  Quon_vip_auto_2: membership({ months: 3, level: 2, coins: 42, priceInYuan: 72 }),
  Quon_vip_auto_3: membership({ months: 12, level: 3, coins: 180, priceInYuan: 218 }),
  [NEW_USER_OFFER]: membership({ months: 1, level: 1, coins: 0, priceInYuan: 9.9 }),
  quon_shadow: { titles: { zh: '购买Quon线索', en: 'Quon Pin' }, priceInYuan: 15, hasPin: true },
};

export const findProduct = (name: string): Product | undefined =>
  Object.hasOwn(products, name) ? products[name] : undefined;
