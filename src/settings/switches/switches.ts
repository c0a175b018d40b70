import { SnsSetting } from '@/api/client/sns';
import { type SystemAccount, systemAccounts } from '@/api/client/systemAccounts';
import { UserSetting } from '@/api/client/user';
import type { GetUserPrivacySettingResponse } from '@/api/schema/gen/sns/v1/sns_pb';
import type { GetUserSettingResp, UpdateUserSettingReq } from '@/api/schema/gen/user/v1/user_pb';

const userSettings = [
  'hiddenNearby',
  'hiddenMap',
  'hiddenOnline',
  'hiddenLocation',
  'hiddenIncity',
  'HiddenLikingList',
  'pushReply',
  'pushFollow',
  'pushUnfollow',
  'pushLike',
  'pushPost',
  'pushVisit',
  'pushNewNearby',
  'openPrivateAlbum',
  'preventSaveAvatarAlbum',
  'showVip',
] as const satisfies (keyof GetUserSettingResp & keyof UpdateUserSettingReq)[];

const privacySettings = [
  'onlyAcceptVerifiedUserMsg',
  'disableReadReceiptForStranger',
  'StealthMode',
] as const satisfies (keyof GetUserPrivacySettingResponse)[];

export type SwitchName = (typeof userSettings)[number] | (typeof privacySettings)[number];

export type SwitchValues = { [Name in SwitchName]?: boolean };

/** A back-end service that stores some of the switches. */
export interface SwitchSource {
  names: readonly SwitchName[];
  /** The kind of change in the `MutationQueue` that updates these switches. */
  mutation: 'setting' | 'privacy';
  fetch: () => Promise<SwitchValues | undefined>;
  /** Returns the key under which `fetch` caches its reply. */
  cacheKey: () => string;
}

export const switchSources: readonly SwitchSource[] = [
  {
    names: userSettings,
    mutation: 'setting',
    fetch: UserSetting.getUserSetting,
    cacheKey: UserSetting.cacheKey,
  },
  {
    names: privacySettings,
    mutation: 'privacy',
    fetch: SnsSetting.getUserPrivacySetting,
    cacheKey: SnsSetting.cacheKey,
  },
];

export type NoticeSwitch = 'pushReply' | 'pushFollow' | 'pushLike';

/**
 * The system account that sends the notices for each switch. Turning a switch off mutes the conversation with
 * this account.
 */
export const noticeChannels: Readonly<Record<NoticeSwitch, SystemAccount>> = {
  pushReply: systemAccounts.replies,
  pushFollow: systemAccounts.followers,
  pushLike: systemAccounts.likes,
};

export const isNoticeSwitch = (name: SwitchName): name is NoticeSwitch => name in noticeChannels;
