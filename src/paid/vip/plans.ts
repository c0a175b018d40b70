import type { TextKey } from '@/app/texts/texts';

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

/** The daily price of the cheapest plan, without the one for new users. */
export const lowestPricePerDay = Math.min(...plans.map(pricePerDay)).toFixed(2);

function pricePerDay({ price, months }: VipPlan): number {
  const pricePerYear = (price * 12) / months;
  return pricePerYear / 365;
}

export interface VipPerk {
  /** Part of the icon's file name. See `usePerkIcon`. */
  icon: string;
  title: TextKey;
  /** The title in `VipIntroPanel`, if it differs. */
  slideTitle?: TextKey;
  hint: TextKey;
  badge?: 'hot' | 'new';
  /** Not included in `newcomerPlan`. */
  isExcludedForNewcomers?: boolean;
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
      {
        icon: 'spark',
        title: 'vipPerkSparks',
        hint: 'vipPerkSparksHint',
        badge: 'new',
        isExcludedForNewcomers: true,
      },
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

/** Returns the path of a perk's picture, whose file name contains the numbers of the group and the perk. */
export function slidePicture(perk: VipPerk): string {
  const group = perkGroups.findIndex(({ perks }) => perks.includes(perk));
  const index = perkGroups[group]!.perks.indexOf(perk);
  return `assets/source/vip_${group + 1}_${index + 1}.webp`;
}
