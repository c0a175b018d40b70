import type { ServiceImpl } from '@connectrpc/connect';
import { ConnectChannel, type UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import type { User } from './users';

const notAuthorised = () => invalidArgument('授权已失效，请重试', 'Authorization expired. Try again');
export const linkedToOtherUser = () =>
  failedPrecondition('该账号已绑定其他用户', 'This account is already linked to another user');

/**
 * Lets a user link a phone number, WeChat or QQ account that another account has, if that account was never
 * completed. Users create such an account by mistake when they log in with a new method. It is deleted.
 * Returns false if the other account is in use.
 */
export function releaseIfAbandoned(
  { users, sessions, now }: Backend,
  holder: User | undefined,
  userId: number,
): boolean {
  if (!holder || holder.id === userId) return true;
  if (holder.password || holder.profileComplete) return false;
  users.deleteAccount(holder.id, now());
  sessions.endAll(holder.id);
  return true;
}

/** Links the caller's account to a WeChat or QQ account, and removes such links. */
export function userConnectService(backend: Backend): Partial<ServiceImpl<typeof UserConnect>> {
  const { users, identityProviders, newLoginMethods } = backend;
  return {
    getConnectInfo(_, context) {
      const { wechat, qq } = users.get(callerOf(context).userId)!;
      return { bindWechat: wechat !== '', bindQq: qq !== '' };
    },

    bindQQ({ openId }, context) {
      const { userId } = callerOf(context);
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorised();
      if (!releaseIfAbandoned(backend, users.withQq(openId), userId)) throw linkedToOtherUser();
      newLoginMethods.add(users.get(userId)!, 'qq', openId);
      return {};
    },

    bindWechat({ code }, context) {
      const { userId } = callerOf(context);
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorised();
      if (!releaseIfAbandoned(backend, users.withWechat(openId), userId)) throw linkedToOtherUser();
      newLoginMethods.add(users.get(userId)!, 'wechat', openId);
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
