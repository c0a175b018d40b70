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
 * Deletes the account that already has a phone number, WeChat or QQ account, so that this user can link it.
 * Users create such an account by mistake when they log in with a new method. If its registration was
 * completed, the account stays and `inUseError` is thrown.
 */
export function deleteIncompleteHolder(
  { users, sessions, now }: Backend,
  holder: User | undefined,
  userId: number,
  inUseError: Error,
): void {
  if (!holder || holder.id === userId) return;
  if (holder.password || holder.profileComplete) throw inUseError;
  users.deleteAccount(holder.id, now());
  sessions.endAll(holder.id);
}

/** Links the caller's account to a WeChat or QQ account, and removes such links. */
export function userConnectService(backend: Backend): Partial<ServiceImpl<typeof UserConnect>> {
  const { users, identityProviders, newLoginMethods } = backend;
  return {
    getConnectInfo(_, context) {
      const { wechat, qq } = users.getExisting(callerOf(context).userId);
      return { bindWechat: wechat !== '', bindQq: qq !== '' };
    },

    bindQQ({ openId }, context) {
      const { userId } = callerOf(context);
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorised();
      deleteIncompleteHolder(backend, users.withQq(openId), userId, linkedToOtherUser());
      newLoginMethods.add(users.getExisting(userId), 'qq', openId);
      return {};
    },

    bindWechat({ code }, context) {
      const { userId } = callerOf(context);
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorised();
      deleteIncompleteHolder(backend, users.withWechat(openId), userId, linkedToOtherUser());
      newLoginMethods.add(users.getExisting(userId), 'wechat', openId);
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
