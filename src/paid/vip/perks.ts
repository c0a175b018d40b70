import type { TextKey } from '@/app/texts/texts';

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
