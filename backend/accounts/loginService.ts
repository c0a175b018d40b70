import type { HandlerContext, ServiceImpl } from '@connectrpc/connect';
import { ConnectChannel, type Login, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { addressKey } from '../gateway/authentication';
import { failedPrecondition, invalidArgument, tooManyAttempts } from '../gateway/errors';
import { RateLimiter } from '../gateway/rateLimiter';
import { isPassword } from './passwords';
import { link, takenAlready } from './userConnectService';
import { accountStatus, type User } from './users';

type Context = Pick<HandlerContext, 'values'>;

export const isPhone = (text: string) => /^1[2-9]\d{9}$/.test(text);

export const badPhone = () => invalidArgument('手机号格式不正确', 'This is not a mobile number');
export const wrongCode = () => invalidArgument('验证码错误或已过期', 'Wrong or expired verification code');
const wrongPassword = () => invalidArgument('手机号或密码错误', 'Wrong phone number or password');
const notAuthorised = () =>
  invalidArgument('授权已失效，请重新登录', 'Authorisation expired, please log in again');

export function loginService(backend: Backend): Partial<ServiceImpl<typeof Login>> {
  const { users, sessions, passwords, smsCodes, identityProviders, now } = backend;
  const attempts = new RateLimiter(now);
  /** One password for many numbers is a guess as well. */
  const wrongFromCaller = new RateLimiter(now, 100);

  /** The phone's user, registered now if it has none. */
  const userWithPhone = (phone: string) => users.withPhone(phone) ?? users.create(now(), { phone });

  const enter = (user: User) => {
    const status = statusOf(backend, user);
    const token = status === UserStatus.FrozenUser ? '' : sessions.start(user.id);
    return { userId: user.id, status, token, phone: user.phone };
  };

  const loginBySms = ({ phone, code }: { phone: string; code: string }, { values }: Context) => {
    if (!isPhone(phone)) throw badPhone();
    if (!smsCodes.accept(phone, code, values.get(addressKey))) throw wrongCode();
    return enter(userWithPhone(phone));
  };

  /** After a login at QQ or WeChat: known people get in, new ones have to link a phone first. */
  const enterWith = (user: User | undefined, openId: string) =>
    user ? { ...enter(user), openId } : { status: UserStatus.UnsetPhoneNumber, openId };

  const loginAndBind = (
    request: { phone: string; code: string; channel: ConnectChannel; openId: string },
    { values }: Context,
  ) => {
    const { phone, code, channel, openId } = request;
    const kind = channel === ConnectChannel.QQ ? 'qq' : 'wechat';
    if (!isPhone(phone)) throw badPhone();
    if (!identityProviders.confirms(channel, openId)) throw notAuthorised();
    const owner = kind === 'qq' ? users.withQq(openId) : users.withWechat(openId);
    if (owner && owner.phone !== phone) throw takenAlready();
    if (!smsCodes.accept(phone, code, values.get(addressKey))) throw wrongCode();
    const user = userWithPhone(phone);
    if (user[kind] && user[kind] !== openId) {
      throw failedPrecondition('该手机号已绑定其他账号', 'This number is linked to another account');
    }
    return enter(link(backend, user, kind, openId));
  };

  return {
    getPublicKey: () => ({ value: passwords.publicKey }),
    // "exist" stays empty: whether somebody is a member is nobody's business.
    checkRisk: ({ phone }) => ({ ok: isPhone(phone) }),
    checkRiskByPhone: ({ phone }) => ({ ok: isPhone(phone) }),

    async loginByPwd({ phone, password }, { values }) {
      const address = values.get(addressKey);
      if (!attempts.allows(phone) || !wrongFromCaller.allows(address)) throw tooManyAttempts();
      // Before the check, which takes a while: many guesses at once are many.
      attempts.count(phone);
      const user = users.withPhone(phone);
      const typed = passwords.decrypt(password);
      // A number without an account takes as long as one with, so that nobody can tell them apart.
      const right = await isPassword(typed ?? '', user?.password || unknownPassword);
      if (!user?.password || typed === undefined || !right) {
        wrongFromCaller.count(address);
        throw wrongPassword();
      }
      attempts.forget(phone);
      return enter(user);
    },

    loginBySms,
    loginBySmsByTencent: loginBySms,

    loginBySec({ token }) {
      const phone = identityProviders.carrierNumber(token);
      if (!phone) throw notAuthorised();
      return enter(userWithPhone(phone));
    },

    loginByQQ({ openId }) {
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorised();
      return enterWith(users.withQq(openId), openId);
    },

    loginByWechat({ code }) {
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorised();
      return enterWith(users.withWechat(openId), openId);
    },

    loginAndBind,
    loginAndBindByTencent: loginAndBind,
  };
}

/** A hash that no password has. */
const unknownPassword = `${Buffer.alloc(16).toString('base64')}:${Buffer.alloc(32).toString('base64')}`;

export function statusOf({ bans }: Backend, user: User): UserStatus {
  return bans.of(user.id, 'account') ? UserStatus.FrozenUser : accountStatus(user);
}
