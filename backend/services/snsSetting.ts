/*
 * Reads and updates the privacy settings stored with the calling user.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Setting } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { callerOf } from '../caller';
import { given } from './given';

/** Who may write to somebody, and whether visits and reading show. */
export function snsSettingService({ users }: Backend): Partial<ServiceImpl<typeof Setting>> {
  return {
    getUserPrivacySetting: (_, context) => users.get(callerOf(context).userId)!.privacy,

    updateUserPrivacySetting(request, context) {
      const { userId } = callerOf(context);
      // The stored values are spread first, so those that given returns replace them and the rest
      // survive a partial update.
      users.patch(userId, { privacy: { ...users.get(userId)!.privacy, ...given(request) } });
      return {};
    },
  };
}
