import type { ServiceImpl } from '@connectrpc/connect';
import { ConnectChannel, type UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import type { User } from './users';

const notAuthorised = () => invalidArgument('授权已失效，请重试', 'Authorization expired. Try again');
export const takenAlready = () =>
  failedPrecondition('该账号已绑定其他用户', 'This account is already linked to another user');

/**
 * Frees a number, or an account elsewhere, for the user who wants it and has proved that it is his. Whoever logs in with it
 * by mistake begins a second account: left at its first step, that one gives way. Gives false when it is in use.
 */
export function makeRoom(
  { users, sessions, now }: Backend,
  holder: User | undefined,
  userId: number,
): boolean {
  if (!holder || holder.id === userId) return true;
  if (holder.password || holder.profileComplete) return false;
  users.leave(holder.id, now());
  sessions.endAll(holder.id);
  return true;
}

/** Links between an account and the person's accounts elsewhere. */
export function userConnectService(backend: Backend): Partial<ServiceImpl<typeof UserConnect>> {
  const { users, identityProviders, newKeys } = backend;
  return {
    getConnectInfo(_, context) {
      const { wechat, qq } = users.get(callerOf(context).userId)!;
      return { bindWechat: wechat !== '', bindQq: qq !== '' };
    },

    bindQQ({ openId }, context) {
      const { userId } = callerOf(context);
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorised();
      if (!makeRoom(backend, users.withQq(openId), userId)) throw takenAlready();
      newKeys.add(users.get(userId)!, 'qq', openId);
      return {};
    },

    bindWechat({ code }, context) {
      const { userId } = callerOf(context);
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorised();
      if (!makeRoom(backend, users.withWechat(openId), userId)) throw takenAlready();
      newKeys.add(users.get(userId)!, 'wechat', openId);
      return {};
    },

    unbind({ channel }, context) {
      const { userId } = callerOf(context);
      if (channel === ConnectChannel.QQ) users.patch(userId, { qq: '' });
      if (channel === ConnectChannel.WECHAT) users.patch(userId, { wechat: '' });
      return {};
    },
  };
}
