import type { GetUserPrivacySettingResponse } from '@/api/schema/gen/sns/v1/sns_pb';
import type { GetUserSettingResp } from '@/api/schema/gen/user/v1/user_pb';

/** Switches that only members can turn on. The server turns them off when the membership ends. */
export const membersOnly: ReadonlySet<string> = new Set<
  keyof GetUserSettingResp | keyof GetUserPrivacySettingResponse
>([
  'hiddenOnline',
  'hiddenLocation',
  'preventSaveAvatarAlbum',
  'pushUnfollow',
  'StealthMode',
  'disableReadReceiptForStranger',
]);
