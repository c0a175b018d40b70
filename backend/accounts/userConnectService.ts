/*
 * Shows, adds and removes the WeChat and QQ links of the caller's account. Adding a link first
 * gets an open id that the identity provider vouches for, and then leaves the storing to
 * `linkLoginMethod`. Showing and removing work directly on the user record, where an empty string
 * means that nothing is linked.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import { ConnectChannel, type UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { invalidArgument } from '../gateway/errors';
import { linkLoginMethod } from './linkLoginMethod';

const notAuthorized = () => invalidArgument('授权已失效，请重试', 'Authorization expired. Try again');

/** Links the caller's account to a WeChat or QQ account, and removes such links. */
export function userConnectService(backend: Backend): Partial<ServiceImpl<typeof UserConnect>> {
  const { users, identityProviders } = backend;
  return {
    getConnectInfo(_, context) {
      const { wechat, qq } = users.getExisting(callerOf(context).userId);
      return { bindWechat: wechat !== '', bindQq: qq !== '' };
    },

    bindQQ({ openId }, context) {
      const { userId } = callerOf(context);
      // The app sends the QQ open id itself, so it must be confirmed before it is linked.
      // Otherwise a caller could claim any id.
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorized();
      linkLoginMethod(backend, userId, 'qq', openId);
      return {};
    },

    bindWechat({ code }, context) {
      const { userId } = callerOf(context);
      // For WeChat, the app sends only a code, and the open id comes from the provider.
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorized();
      linkLoginMethod(backend, userId, 'wechat', openId);
      return {};
    },

    unbind({ channel }, context) {
      const { userId } = callerOf(context);
      // An empty string also takes the account out of the login index of `Users`, so this QQ
      // account no longer finds the user.
      if (channel === ConnectChannel.QQ) users.patch(userId, { qq: '' });
      if (channel === ConnectChannel.WECHAT) users.patch(userId, { wechat: '' });
      return {};
    },
  };
}
