/*
 * Lists the privileges of members as plain data, in three titled sections. Each entry holds its
 * own icon, text keys and optional switch. The values equal the `center` parts in `perks`, in the
 * order of `centerSections`, but they are written out here and not shared, so an edit in one place
 * doesn't reach the other.
 */
import type { TextKey } from '@/app/texts/texts';
import type { SwitchName } from '@/settings/switches/switches';

/**
 * A privilege of members, as shown in the VIP center. The purchase page advertises the same privileges with other
 * texts (see `perkGroups`).
 */
export interface Privilege {
  /** Part of the icon's file name. See `usePerkIcon`. */
  icon: string;
  title: TextKey;
  /**
   * A text key like `title`, so a new hint needs an entry in the texts first.
   */
  hint: TextKey;
  /** Turns the privilege on and off. Privileges without a switch are always on. */
  switchName?: SwitchName;
}

/**
 * The sections and their entries are in a fixed order. Half of the 14 privileges have a
 * `switchName`: all five in the first two sections, but only the badge and the unfollows in the
 * last one. `SwitchName` limits the values, so a misspelled switch doesn't compile.
 */
export const privilegeSections: { title: TextKey; privileges: Privilege[] }[] = [
  {
    title: 'vipCenterPrivacy',
    privileges: [
      {
        icon: 'online',
        title: 'vipCenterHideOnline',
        hint: 'vipCenterHideOnlineHint',
        switchName: 'hiddenOnline',
      },
      {
        icon: 'album',
        title: 'vipPerkAlbum',
        hint: 'vipCenterAlbumHint',
        switchName: 'preventSaveAvatarAlbum',
      },
      {
        icon: 'distance',
        title: 'vipCenterHideDistance',
        hint: 'vipCenterHideDistanceHint',
        switchName: 'hiddenLocation',
      },
    ],
  },
  {
    title: 'vipCenterHistory',
    privileges: [
      {
        icon: 'foot',
        title: 'incognitoVisit',
        hint: 'vipCenterIncognitoVisitHint',
        switchName: 'StealthMode',
      },
      {
        icon: 'message',
        title: 'vipCenterStealthChat',
        hint: 'vipCenterStealthChatHint',
        switchName: 'disableReadReceiptForStranger',
      },
    ],
  },
  {
    title: 'vipCenterPrivileges',
    privileges: [
      { icon: 'icon', title: 'vipCenterBadge', hint: 'vipCenterBadgeHint', switchName: 'showVip' },
      {
        icon: 'unfollow',
        title: 'vipCenterUnfollows',
        hint: 'vipCenterUnfollowsHint',
        switchName: 'pushUnfollow',
      },
      { icon: 'nearby', title: 'vipCenterNearby', hint: 'vipCenterNearbyHint' },
      { icon: 'visit', title: 'vipCenterVisitors', hint: 'vipCenterVisitorsHint' },
      { icon: 'filter', title: 'vipPerkFilters', hint: 'vipCenterFiltersHint' },
      { icon: 'ad', title: 'vipPerkNoAds', hint: 'vipCenterNoAdsHint' },
      { icon: 'block', title: 'vipCenterBlockList', hint: 'vipCenterBlockListHint' },
      { icon: 'spark', title: 'vipPerkSparks', hint: 'vipCenterSparksHint' },
      { icon: 'homeback', title: 'vipPerkCover', hint: 'vipCenterCoverHint' },
    ],
  },
];
