/*
 * Reads and updates the caller's `settings` group. Reading passes the stored values through
 * `inForce`, and updating runs `checkMayTurnOn` before the patch, so that an error there leaves
 * the record unchanged.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { presentFields } from '../gateway/presentFields';
import { checkMayTurnOn, inForce } from './switches';

export function userSettingService(backend: Backend): Partial<ServiceImpl<typeof UserSetting>> {
  const { users } = backend;
  return {
    getUserSetting(_, context) {
      const user = users.get(callerOf(context).userId)!;
      return inForce(backend, user, user.settings);
    },

    updateUserSetting(request, context) {
      const { userId } = callerOf(context);
      const changes = presentFields(request);
      checkMayTurnOn(backend, userId, changes);
      // Starts from the stored settings, because the request may contain just some of them.
      users.patch(userId, { settings: { ...users.get(userId)!.settings, ...changes } });
      return {};
    },
  };
}
