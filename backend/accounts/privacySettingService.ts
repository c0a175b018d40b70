/*
 * Reads and changes the privacy settings of the caller, who is identified by the request's context
 * and not by a field in it.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Setting } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { presentFields } from '../gateway/presentFields';
import { checkMayTurnOn, inForce } from './switches';

/** Who may write to somebody, and whether visits and reading show. */
export function snsSettingService(backend: Backend): Partial<ServiceImpl<typeof Setting>> {
  const { users } = backend;
  return {
    getUserPrivacySetting(_, context) {
      const user = users.get(callerOf(context).userId)!;
      return inForce(backend, user, user.privacy);
    },

    updateUserPrivacySetting(request, context) {
      const { userId } = callerOf(context);
      const changes = presentFields(request);
      // Can stop the update only by throwing, as its result is ignored, so it must run before the
      // patch.
      checkMayTurnOn(backend, userId, changes);
      // Settings that aren't among the changes keep their stored values.
      users.patch(userId, { privacy: { ...users.get(userId)!.privacy, ...changes } });
      return {};
    },
  };
}
