import type { HandlerContext, ServiceImpl } from '@connectrpc/connect';
import { ConnectChannel, type Login, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { statusOf } from '../people/userStatus';
import { AttemptLimiter } from './attemptLimiter';
import { linkedToOtherUser } from './linkLoginMethod';
import { verifyPassword } from './passwords';
import { attemptSourceOf, trustDevice } from './trustedDevices';
import type { User } from './users';

export const isPhone = (text: string) => /^1[2-9]\d{9}$/.test(text);

export const badPhone = () => invalidArgument('手机号格式不正确', 'Invalid phone number');
export const wrongCode = () => invalidArgument('验证码错误或已过期', 'Wrong or expired verification code');
const wrongPassword = () => invalidArgument('手机号或密码错误', 'Wrong phone number or password');
const notAuthorized = () =>
  invalidArgument('授权已失效，请重新登录', 'Authorization expired. Please log in again');

/**
 * A hash that no password matches. Logins with unknown phone numbers are checked against this hash, so that
 * they take as long as others.
 */
const UNMATCHABLE_HASH = `${Buffer.alloc(16).toString('base64')}:${Buffer.alloc(32).toString('base64')}`;

export function loginService(backend: Backend): Partial<ServiceImpl<typeof Login>> {
  const { users, sessions, passwords, smsCodes, identityProviders, newLoginMethods, now } = backend;
  const attempts = new AttemptLimiter(now, [
    { scope: 'source', max: 10 },
    { scope: 'account', max: 50 },
    // Prevents password spraying: trying one common password with many phone numbers.
    { scope: 'address', max: 100 },
  ]);

  const findOrCreateUser = (phone: string) => users.withPhone(phone) ?? users.create(now(), { phone });

  const logIn = (user: User, context: HandlerContext) => {
    const status = statusOf(backend, user);
    const token = status === UserStatus.FrozenUser ? '' : sessions.start(user.id);
    trustDevice(backend, user, context);
    return { userId: user.id, status, token, phone: user.phone };
  };

  const checkCode = async (phone: string, code: string, context: HandlerContext) => {
    const isRight = await smsCodes.accept(phone, code, attemptSourceOf(context, users.withPhone(phone)));
    if (!isRight) throw wrongCode();
  };

  const loginBySms = async ({ phone, code }: { phone: string; code: string }, context: HandlerContext) => {
    if (!isPhone(phone)) throw badPhone();
    await checkCode(phone, code, context);
    return logIn(findOrCreateUser(phone), context);
  };

  /**
   * Completes a login with QQ or WeChat. Users who log in this way for the first time must enter a phone
   * number.
   */
  const logInWithOpenId = (user: User | undefined, openId: string, context: HandlerContext) =>
    user ? { ...logIn(user, context), openId } : { status: UserStatus.UnsetPhoneNumber, openId };

  const loginAndBind = async (
    request: { phone: string; code: string; channel: ConnectChannel; openId: string },
    context: HandlerContext,
  ) => {
    const { phone, code, channel, openId } = request;
    const method = channel === ConnectChannel.QQ ? 'qq' : 'wechat';
    if (!isPhone(phone)) throw badPhone();
    if (!identityProviders.confirms(channel, openId)) throw notAuthorized();
    const owner = users.withLogin(method, openId);
    if (owner && owner.phone !== phone) throw linkedToOtherUser();
    await checkCode(phone, code, context);
    const user = findOrCreateUser(phone);
    if (user[method] && user[method] !== openId) {
      throw failedPrecondition('该手机号已绑定其他账号', 'This number is linked to another account');
    }
    return logIn(newLoginMethods.add(user, method, openId), context);
  };

  return {
    getPublicKey: () => ({ value: passwords.publicKey }),
    // The response field `exist` stays empty, so that nobody can find out whether a number has an account.
    checkRisk: ({ phone }) => ({ ok: isPhone(phone) }),
    checkRiskByPhone: ({ phone }) => ({ ok: isPhone(phone) }),

    async loginByPwd({ phone, password }, context) {
      const user = users.withPhone(phone);
      const isRight = await attempts.try(phone, attemptSourceOf(context, user), async () => {
        const typed = passwords.decrypt(password);
        // Also verifies the password for unknown numbers: the
        // response time must not reveal who has an account.
        const isSame = await verifyPassword(typed ?? '', user?.password || UNMATCHABLE_HASH);
        return typed !== undefined && isSame;
      });
      if (!user?.password || !isRight) throw wrongPassword();
      return logIn(user, context);
    },

    loginBySms,
    loginBySmsByTencent: loginBySms,

    // Login without a code: the phone's mobile carrier confirms the number.
    loginBySec({ token }, context) {
      const phone = identityProviders.carrierNumber(token);
      if (!phone) throw notAuthorized();
      return logIn(findOrCreateUser(phone), context);
    },

    loginByQQ({ openId }, context) {
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorized();
      return logInWithOpenId(users.withLogin('qq', openId), openId, context);
    },

    loginByWechat({ code }, context) {
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorized();
      return logInWithOpenId(users.withLogin('wechat', openId), openId, context);
    },

    loginAndBind,
    loginAndBindByTencent: loginAndBind,
  };
}
