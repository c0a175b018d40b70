import type { ServiceImpl } from '@connectrpc/connect';
import { ConnectChannel, type UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, invalidArgument } from '../gateway/errors';

const notAuthorised = () => invalidArgument('授权已失效，请重试', 'Authorisation expired, try again');
export const takenAlready = () =>
  failedPrecondition('该账号已绑定其他用户', 'This account is linked to another user');

/** Links between an account and the person's accounts elsewhere. */
export function userConnectService({
  users,
  identityProviders,
}: Backend): Partial<ServiceImpl<typeof UserConnect>> {
  return {
    getConnectInfo(_, context) {
      const { wechat, qq } = users.get(callerOf(context).userId)!;
      return { bindWechat: wechat !== '', bindQq: qq !== '' };
    },

    bindQQ({ openId }, context) {
      const { userId } = callerOf(context);
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorised();
      if ((users.withQq(openId)?.id ?? userId) !== userId) throw takenAlready();
      users.patch(userId, { qq: openId });
      return {};
    },

    bindWechat({ code }, context) {
      const { userId } = callerOf(context);
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorised();
      if ((users.withWechat(openId)?.id ?? userId) !== userId) throw takenAlready();
      users.patch(userId, { wechat: openId });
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
