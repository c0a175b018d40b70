import type { TextKey } from '@/app/texts/texts';

/** What is sold is decided by the product alone; the rest is what its card says of it. Prices are in yuan. */
export interface VipPlan {
  product: string;
  months: number;
  price: number;
  listPrice: number;
  bonusSparks?: number;
}

/** Once in a lifetime, and only for a while after the first login. */
export const newcomerPlan: VipPlan = {
  product: 'Quon_vip_disc_1',
  months: 1,
  price: 9.9,
  listPrice: 60,
};

export const plans: readonly VipPlan[] = [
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

/** Of the cheapest plan that everybody can have. */
export const lowestPricePerDay = Math.min(
  ...plans.map(({ price, months }) => (price * 12) / months / 365),
).toFixed(2);

export interface VipPerk {
  /** Of its picture, which differs with the theme. */
  icon: string;
  title: TextKey;
  /** On its slide. */
  slideTitle?: TextKey;
  hint: TextKey;
  badge?: 'hot' | 'new';
  /** Doesn't come with the newcomers' offer. */
  isWithPlans?: boolean;
}

interface VipPerkGroup {
  title: TextKey;
  perks: VipPerk[];
}

export const perkGroups: readonly VipPerkGroup[] = [
  {
    title: 'vipGroupDating',
    perks: [
      { icon: 'nearby', title: 'vipPerkNearby', hint: 'vipPerkNearbyHint', badge: 'hot' },
      { icon: 'spark', title: 'vipPerkSparks', hint: 'vipPerkSparksHint', badge: 'new', isWithPlans: true },
      { icon: 'filter', title: 'vipPerkFilters', hint: 'vipPerkFiltersHint' },
      { icon: 'unfollow', title: 'vipPerkUnfollows', hint: 'vipPerkUnfollowsHint' },
      {
        icon: 'visit',
        title: 'vipPerkMoreVisitors',
        slideTitle: 'vipPerkVisitors',
        hint: 'vipPerkVisitorsHint',
      },
    ],
  },
  {
    title: 'vipGroupPrivacy',
    perks: [
      { icon: 'online', title: 'vipPerkHideOnline', hint: 'vipPerkHideOnlineHint', badge: 'hot' },
      { icon: 'distance', title: 'privacyHideDistance', hint: 'vipPerkHideDistanceHint', badge: 'hot' },
      { icon: 'message', title: 'vipPerkStealthRead', hint: 'vipPerkStealthReadHint' },
      { icon: 'foot', title: 'vipPerkIncognitoVisit', hint: 'vipPerkIncognitoVisitHint' },
      { icon: 'album', title: 'vipPerkAlbum', hint: 'vipPerkAlbumHint' },
    ],
  },
  {
    title: 'vipGroupAntiHarassment',
    perks: [
      { icon: 'ad', title: 'vipPerkNoAds', hint: 'vipPerkNoAdsHint', badge: 'hot' },
      { icon: 'block', title: 'vipPerkBlockList', hint: 'vipPerkBlockListHint' },
    ],
  },
  {
    title: 'vipGroupPersonal',
    perks: [
      { icon: 'icon', title: 'vipPerkBadge', hint: 'vipPerkBadgeHint', badge: 'hot' },
      { icon: 'homeback', title: 'vipPerkCover', hint: 'vipPerkCoverHint' },
    ],
  },
];

/** Its slide's picture, numbered by group and place. */
export function slidePicture(perk: VipPerk): string {
  const group = perkGroups.findIndex(({ perks }) => perks.includes(perk));
  return `assets/source/vip_${group + 1}_${perkGroups[group]!.perks.indexOf(perk) + 1}.webp`;
}
