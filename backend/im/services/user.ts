/*
 * Implements the User service: connection details for the IM server, settings per conversation,
 * remarks and the blacklist. Mute and pin are view changes stored under IM uids. Remarks and
 * blocks work with numeric user ids, so their handlers first resolve the target through
 * existingUserId.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { User } from '@/api/schema/gen/im/v1/im_pb';
import { imUidOf, userIdOf } from '../../accounts/users';
import type { Backend } from '../../backend';
import { callerOf } from '../../gateway/authentication';
import { notFound } from '../../gateway/errors';
import { block } from '../../people/blacklistService';

export function userService(backend: Backend): ServiceImpl<typeof User> {
  const { messenger, relations, users } = backend;
  const { tokens, chats } = messenger;

  // Throws the same error for a uid that yields no id and for an id without a user, so the
  // handlers below stop before they change anything.
  const existingUserId = (uid: string): number => {
    const id = userIdOf(uid);
    if (id === undefined || !users.get(id)) throw notFound('用户不存在', 'User not found');
    return id;
  };

  return {
    getConnInfoNew(_, context) {
      const { userId, token } = callerOf(context);
      return { tcpAddr: messenger.address, uid: imUidOf(userId), token: tokens.start(userId, token) };
    },
    setMute({ toUid, mute }, context) {
      chats.views.change(imUidOf(callerOf(context).userId), toUid, { mute });
      return {};
    },
    setTop({ toUid, top }, context) {
      // The view calls this setting `stick`. Only this field is passed, so the others keep their
      // values.
      chats.views.change(imUidOf(callerOf(context).userId), toUid, { stick: top });
      return {};
    },
    setRemark({ toUid, remark }, context) {
      relations.setRemark(callerOf(context).userId, existingUserId(toUid), remark);
      return {};
    },
    addBlacklist({ toUid }, context) {
      block(backend, callerOf(context).userId, existingUserId(toUid));
      return {};
    },
    removeBlacklist({ toUid }, context) {
      relations.blocks.remove(callerOf(context).userId, existingUserId(toUid));
      return {};
    },
  };
}
