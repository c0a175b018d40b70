/*
 * Serves two groups of user settings, `settings` and `privacy`, with one shared pair of handlers.
 * Both handlers find the user through the caller's session, so nobody can name another user. Reads
 * report what is in effect rather than what is stored, while updates merge the sent fields into
 * the stored group after a membership check.
 */
import type { Message } from '@bufbuild/protobuf';
import type { HandlerContext, ServiceImpl } from '@connectrpc/connect';
import type { Setting } from '@/api/schema/gen/sns/v1/sns_pb';
import type { UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { membersOnly } from '@/settings/switches/membersOnly';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { permissionDenied } from '../gateway/errors';
import { presentFields } from '../gateway/presentFields';
import { isSettingOn, type Switches } from './switches';
import type { User } from './users';

/** Returns the methods that read and change one group of the caller's settings. */
function settingMethods<Group extends 'settings' | 'privacy'>(backend: Backend, group: Group) {
  const { users, memberships } = backend;
  return {
    get(_: Message, context: HandlerContext): User[Group] {
      const user = users.getExisting(callerOf(context).userId);
      // The stored group decides which names are returned. A member setting that is stored as on
      // reads as off without a membership, but the stored value stays and takes effect again with
      // a new membership.
      const names = Object.keys(user[group]) as (keyof Switches)[];
      return Object.fromEntries(names.map((name) => [name, isSettingOn(backend, user, name)])) as User[Group];
    },

    update(request: Message, context: HandlerContext) {
      const { userId } = callerOf(context);
      const changes = presentFields(request);
      // Only turning a setting on needs a membership. A request that sets a member setting to
      // false passes, so former members can still turn it off.
      const isForMembers = Object.entries(changes).some(
        ([name, isWanted]) => isWanted && membersOnly.has(name),
      );
      // Checked before anything is stored, so a refused request changes none of its settings,
      // including those that are open to everybody.
      if (isForMembers && memberships.levelOf(userId) === 0)
        throw permissionDenied('该功能仅限会员使用', 'This feature is for VIP members only');
      // The stored group is spread first, so settings that the request leaves out keep their
      // values.
      users.patch(userId, { [group]: { ...users.getExisting(userId)[group], ...changes } });
      return {};
    },
  };
}

export function userSettingService(backend: Backend): Partial<ServiceImpl<typeof UserSetting>> {
  const { get, update } = settingMethods(backend, 'settings');
  return { getUserSetting: get, updateUserSetting: update };
}

/** Settings for who may send messages to the user, and for incognito visits and read receipts. */
export function snsSettingService(backend: Backend): Partial<ServiceImpl<typeof Setting>> {
  const { get, update } = settingMethods(backend, 'privacy');
  return { getUserPrivacySetting: get, updateUserPrivacySetting: update };
}
