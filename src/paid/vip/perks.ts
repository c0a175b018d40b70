/*
 * Defines the perks of the membership once and arranges them in two ways, for the purchase page
 * and for the VIP center. Each perk carries an `offer` and a `center` part, and both groupings
 * refer to the same objects in `perks`, so an edit to a perk reaches both pages. The code is plain
 * data without logic, and texts are given as keys rather than as finished strings. A new perk has
 * to be added in three places: in `perks`, in one of the `perkGroups` and in one of the
 * `centerSections`. The types don't enforce this, but the test next to this module fails if a
 * grouping lacks a perk or repeats one.
 */
import type { TextKey } from '@/app/texts/texts';
import type { SwitchName } from '@/settings/switches/switches';

/** A perk of the membership. The purchase page and the VIP center describe it with different texts. */
export interface VipPerk {
  /** Part of the icon's file name. See `usePerkIcon`. */
  icon: string;
  /** How the purchase page advertises the perk. */
  offer: {
    /**
     * Also the title in `VipIntroPanel` unless `slideTitle` is set. `visitors` has both:
     * 'vipPerkMoreVisitors' here and 'vipPerkVisitors' for the panel.
     */
    title: TextKey;
    hint: TextKey;
    /** `VipIntroPanel` shows the picture `vip_${picture}.webp`. */
    picture: string;
    /** The title in `VipIntroPanel`, if it differs from `title`. */
    slideTitle?: TextKey;
    /**
     * Without a value, the perk has no badge. This is unrelated to the perk named `badge`.
     */
    badge?: 'hot' | 'new';
    /**
     * Missing counts as false. Only `sparks` sets it, and `newcomerPlan` is likewise the one plan
     * without `bonusSparks`.
     */
    isExcludedForNewcomers?: boolean;
  };
  /** How the VIP center explains the perk to members. */
  center: {
    /**
     * May be the same key as `offer.title`, as for `filters`. Changing such a text changes it in
     * both places.
     */
    title: TextKey;
    /**
     * Every perk uses a different key here than in `offer.hint`, so the two explanations can be
     * reworded independently.
     */
    hint: TextKey;
    /** Turns the perk on and off. Perks without a switch are always on. */
    switchName?: SwitchName;
  };
}

/**
 * `satisfies` checks each entry against `VipPerk` but keeps the exact keys, so a misspelled
 * `perks.nearbyy` in the groupings doesn't compile. With a plain `Record<string, VipPerk>`
 * annotation, any key would be accepted. Icons have to differ between perks, because the test
 * tells perks apart by their icon.
 */
export const perks = {
  nearby: {
    icon: 'nearby',
    offer: { picture: '1_1', title: 'vipPerkNearby', hint: 'vipPerkNearbyHint', badge: 'hot' },
    center: { title: 'vipCenterNearby', hint: 'vipCenterNearbyHint' },
  },
  sparks: {
    icon: 'spark',
    offer: {
      picture: '1_2',
      title: 'vipPerkSparks',
      hint: 'vipPerkSparksHint',
      badge: 'new',
      isExcludedForNewcomers: true,
    },
    center: { title: 'vipPerkSparks', hint: 'vipCenterSparksHint' },
  },
  filters: {
    icon: 'filter',
    offer: { picture: '1_3', title: 'vipPerkFilters', hint: 'vipPerkFiltersHint' },
    center: { title: 'vipPerkFilters', hint: 'vipCenterFiltersHint' },
  },
  unfollows: {
    icon: 'unfollow',
    offer: { picture: '1_4', title: 'vipPerkUnfollows', hint: 'vipPerkUnfollowsHint' },
    center: { title: 'vipCenterUnfollows', hint: 'vipCenterUnfollowsHint', switchName: 'pushUnfollow' },
  },
  visitors: {
    icon: 'visit',
    offer: {
      picture: '1_5',
      title: 'vipPerkMoreVisitors',
      slideTitle: 'vipPerkVisitors',
      hint: 'vipPerkVisitorsHint',
    },
    center: { title: 'vipCenterVisitors', hint: 'vipCenterVisitorsHint' },
  },
  hiddenOnline: {
    icon: 'online',
    offer: { picture: '2_1', title: 'vipPerkHideOnline', hint: 'vipPerkHideOnlineHint', badge: 'hot' },
    center: { title: 'vipCenterHideOnline', hint: 'vipCenterHideOnlineHint', switchName: 'hiddenOnline' },
  },
  hiddenDistance: {
    icon: 'distance',
    offer: { picture: '2_2', title: 'privacyHideDistance', hint: 'vipPerkHideDistanceHint', badge: 'hot' },
    center: {
      title: 'vipCenterHideDistance',
      hint: 'vipCenterHideDistanceHint',
      switchName: 'hiddenLocation',
    },
  },
  stealthRead: {
    icon: 'message',
    offer: { picture: '2_3', title: 'vipPerkStealthRead', hint: 'vipPerkStealthReadHint' },
    center: {
      title: 'vipCenterStealthChat',
      hint: 'vipCenterStealthChatHint',
      switchName: 'disableReadReceiptForStranger',
    },
  },
  incognitoVisit: {
    icon: 'foot',
    offer: { picture: '2_4', title: 'vipPerkIncognitoVisit', hint: 'vipPerkIncognitoVisitHint' },
    center: { title: 'incognitoVisit', hint: 'vipCenterIncognitoVisitHint', switchName: 'StealthMode' },
  },
  albumProtection: {
    icon: 'album',
    offer: { picture: '2_5', title: 'vipPerkAlbum', hint: 'vipPerkAlbumHint' },
    center: { title: 'vipPerkAlbum', hint: 'vipCenterAlbumHint', switchName: 'preventSaveAvatarAlbum' },
  },
  noAds: {
    icon: 'ad',
    offer: { picture: '3_1', title: 'vipPerkNoAds', hint: 'vipPerkNoAdsHint', badge: 'hot' },
    center: { title: 'vipPerkNoAds', hint: 'vipCenterNoAdsHint' },
  },
  blockList: {
    icon: 'block',
    offer: { picture: '3_2', title: 'vipPerkBlockList', hint: 'vipPerkBlockListHint' },
    center: { title: 'vipCenterBlockList', hint: 'vipCenterBlockListHint' },
  },
  badge: {
    icon: 'icon',
    offer: { picture: '4_1', title: 'vipPerkBadge', hint: 'vipPerkBadgeHint', badge: 'hot' },
    center: { title: 'vipCenterBadge', hint: 'vipCenterBadgeHint', switchName: 'showVip' },
  },
  cover: {
    icon: 'homeback',
    offer: { picture: '4_2', title: 'vipPerkCover', hint: 'vipPerkCoverHint' },
    center: { title: 'vipPerkCover', hint: 'vipCenterCoverHint' },
  },
} satisfies Record<string, VipPerk>;

/**
 * A titled list of perks, used for the tabs of one page and the sections of the other. Which part
 * of a perk applies, `offer` or `center`, depends on the page and isn't recorded here.
 */
interface VipPerkGroup {
  title: TextKey;
  /**
   * References to the entries of `perks`, not copies. The same perk can stand in differently named
   * groups: `unfollows` is under 'vipGroupDating' on the purchase page and under
   * 'vipCenterPrivileges' in the VIP center.
   */
  perks: readonly VipPerk[];
}

/** The tabs of the purchase page. */
export const perkGroups: readonly VipPerkGroup[] = [
  {
    title: 'vipGroupDating',
    perks: [perks.nearby, perks.sparks, perks.filters, perks.unfollows, perks.visitors],
  },
  {
    title: 'vipGroupPrivacy',
    perks: [
      perks.hiddenOnline,
      perks.hiddenDistance,
      perks.stealthRead,
      perks.incognitoVisit,
      perks.albumProtection,
    ],
  },
  { title: 'vipGroupAntiHarassment', perks: [perks.noAds, perks.blockList] },
  { title: 'vipGroupPersonal', perks: [perks.badge, perks.cover] },
];

/** The sections of the VIP center. */
export const centerSections: readonly VipPerkGroup[] = [
  { title: 'vipCenterPrivacy', perks: [perks.hiddenOnline, perks.albumProtection, perks.hiddenDistance] },
  { title: 'vipCenterHistory', perks: [perks.incognitoVisit, perks.stealthRead] },
  {
    title: 'vipCenterPrivileges',
    perks: [
      perks.badge,
      perks.unfollows,
      perks.nearby,
      perks.visitors,
      perks.filters,
      perks.noAds,
      perks.blockList,
      perks.sparks,
      perks.cover,
    ],
  },
];
