/**
 * A membership for sale. The server only gets the `product`, which determines the real price and duration.
 * The other values are shown to the user and must match. Prices are in yuan.
 */
export interface VipPlan {
  product: string;
  months: number;
  price: number;
  listPrice: number;
  bonusSparks?: number;
}

/** Each user can buy this plan once, and only for a limited time after their first login. */
export const newcomerPlan: VipPlan = {
  product: 'Quon_vip_disc_1',
  months: 1,
  price: 9.9,
  listPrice: 60,
};

export const regularPlans: readonly VipPlan[] = [
  {
    product: 'Quon_vip_auto_3',
    months: 12,
    price: 218,
    listPrice: 618,
    bonusSparks: 180,
  },
  {
    product: 'Quon_vip_auto_2',
    months: 3,
    price: 72,
    listPrice: 168,
    bonusSparks: 42,
  },
  {
    product: 'Quon_vip_auto_1',
    months: 1,
    price: 28,
    listPrice: 60,
    bonusSparks: 12,
  },
];

export const pricePerMonth = ({ price, months }: VipPlan): number => Number((price / months).toFixed(2));

/** The daily price of the cheapest plan, excluding the plan for new users. */
export const lowestPricePerDay = Math.min(...regularPlans.map(pricePerDay)).toFixed(2);

function pricePerDay({ price, months }: VipPlan): number {
  const pricePerYear = (price * 12) / months;
  return pricePerYear / 365;
}
