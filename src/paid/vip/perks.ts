import type { TextKey } from '@/app/texts/texts';

/**
 * A perk of the membership, as advertised on the purchase page. The VIP center lists the same perks with other
 * texts (see `privilegeSections`).
 */
export interface VipPerk {
  /** Part of the icon's file name. See `usePerkIcon`. */
  icon: string;
  /** The picture in `VipIntroPanel`: the part of its file name that differs between perks. */
  picture: string;
  title: TextKey;
  /** The title in `VipIntroPanel`, if it differs from `title`. */
  slideTitle?: TextKey;
  hint: TextKey;
  badge?: 'hot' | 'new';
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
      { icon: 'nearby', picture: '1_1', title: 'vipPerkNearby', hint: 'vipPerkNearbyHint', badge: 'hot' },
      {
        icon: 'spark',
        picture: '1_2',
        title: 'vipPerkSparks',
        hint: 'vipPerkSparksHint',
        badge: 'new',
        isExcludedForNewcomers: true,
      },
      { icon: 'filter', picture: '1_3', title: 'vipPerkFilters', hint: 'vipPerkFiltersHint' },
      { icon: 'unfollow', picture: '1_4', title: 'vipPerkUnfollows', hint: 'vipPerkUnfollowsHint' },
      {
        icon: 'visit',
        picture: '1_5',
        title: 'vipPerkMoreVisitors',
        slideTitle: 'vipPerkVisitors',
        hint: 'vipPerkVisitorsHint',
      },
    ],
  },
  {
    title: 'vipGroupPrivacy',
    perks: [
      {
        icon: 'online',
        picture: '2_1',
        title: 'vipPerkHideOnline',
        hint: 'vipPerkHideOnlineHint',
        badge: 'hot',
      },
      {
        icon: 'distance',
        picture: '2_2',
        title: 'privacyHideDistance',
        hint: 'vipPerkHideDistanceHint',
        badge: 'hot',
      },
      { icon: 'message', picture: '2_3', title: 'vipPerkStealthRead', hint: 'vipPerkStealthReadHint' },
      { icon: 'foot', picture: '2_4', title: 'vipPerkIncognitoVisit', hint: 'vipPerkIncognitoVisitHint' },
      { icon: 'album', picture: '2_5', title: 'vipPerkAlbum', hint: 'vipPerkAlbumHint' },
    ],
  },
  {
    title: 'vipGroupAntiHarassment',
    perks: [
      { icon: 'ad', picture: '3_1', title: 'vipPerkNoAds', hint: 'vipPerkNoAdsHint', badge: 'hot' },
      { icon: 'block', picture: '3_2', title: 'vipPerkBlockList', hint: 'vipPerkBlockListHint' },
    ],
  },
  {
    title: 'vipGroupPersonal',
    perks: [
      { icon: 'icon', picture: '4_1', title: 'vipPerkBadge', hint: 'vipPerkBadgeHint', badge: 'hot' },
      { icon: 'homeback', picture: '4_2', title: 'vipPerkCover', hint: 'vipPerkCoverHint' },
    ],
  },
];
