/*
 * Reads and updates the general settings stored with the calling user.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { callerOf } from '../caller';
import { given } from './given';

export function userSettingService({ users }: Backend): Partial<ServiceImpl<typeof UserSetting>> {
  return {
    getUserSetting: (_, context) => users.get(callerOf(context).userId)!.settings,

    updateUserSetting(request, context) {
      const { userId } = callerOf(context);
      // Merges into the current settings, because patching with the request's values alone could
      // drop the others.
      users.patch(userId, { settings: { ...users.get(userId)!.settings, ...given(request) } });
      return {};
    },
  };
}
