import type { HandlerContext, ServiceImpl } from '@connectrpc/connect';
import { ConnectChannel, type Login, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { Guesses, guesserOf, notePhone } from './guesses';
import { isPassword } from './passwords';
import { takenAlready } from './userConnectService';
import { accountStatus, type User } from './users';

export const isPhone = (text: string) => /^1[2-9]\d{9}$/.test(text);

export const badPhone = () => invalidArgument('手机号格式不正确', 'Invalid phone number');
export const wrongCode = () => invalidArgument('验证码错误或已过期', 'Wrong or expired verification code');
const wrongPassword = () => invalidArgument('手机号或密码错误', 'Wrong phone number or password');
const notAuthorised = () =>
  invalidArgument('授权已失效，请重新登录', 'Authorization expired. Please log in again');

export function loginService(backend: Backend): Partial<ServiceImpl<typeof Login>> {
  const { users, sessions, passwords, smsCodes, identityProviders, newKeys, now } = backend;
  /** One password for many numbers is a guess as well. */
  const guesses = new Guesses(now, [
    ['guesser', 10],
    ['number', 50],
    ['caller', 100],
  ]);

  /** The phone's user, registered now if it has none. */
  const userWithPhone = (phone: string) => users.withPhone(phone) ?? users.create(now(), { phone });

  const enter = (user: User, context: HandlerContext) => {
    const status = statusOf(backend, user);
    const token = status === UserStatus.FrozenUser ? '' : sessions.start(user.id);
    notePhone(backend, user, context);
    return { userId: user.id, status, token, phone: user.phone };
  };

  const checkCode = async (phone: string, code: string, context: HandlerContext) => {
    const isRight = await smsCodes.accept(phone, code, guesserOf(context, users.withPhone(phone)));
    if (!isRight) throw wrongCode();
  };

  const loginBySms = async ({ phone, code }: { phone: string; code: string }, context: HandlerContext) => {
    if (!isPhone(phone)) throw badPhone();
    await checkCode(phone, code, context);
    return enter(userWithPhone(phone), context);
  };

  /** After a login at QQ or WeChat: known people get in, new ones have to link a phone first. */
  const enterWith = (user: User | undefined, openId: string, context: HandlerContext) =>
    user ? { ...enter(user, context), openId } : { status: UserStatus.UnsetPhoneNumber, openId };

  const loginAndBind = async (
    request: { phone: string; code: string; channel: ConnectChannel; openId: string },
    context: HandlerContext,
  ) => {
    const { phone, code, channel, openId } = request;
    const kind = channel === ConnectChannel.QQ ? 'qq' : 'wechat';
    if (!isPhone(phone)) throw badPhone();
    if (!identityProviders.confirms(channel, openId)) throw notAuthorised();
    const owner = kind === 'qq' ? users.withQq(openId) : users.withWechat(openId);
    if (owner && owner.phone !== phone) throw takenAlready();
    await checkCode(phone, code, context);
    const user = userWithPhone(phone);
    if (user[kind] && user[kind] !== openId) {
      throw failedPrecondition('该手机号已绑定其他账号', 'This number is linked to another account');
    }
    return enter(newKeys.add(user, kind, openId), context);
  };

  return {
    getPublicKey: () => ({ value: passwords.publicKey }),
    // "exist" stays empty: whether somebody is a member is nobody's business.
    checkRisk: ({ phone }) => ({ ok: isPhone(phone) }),
    checkRiskByPhone: ({ phone }) => ({ ok: isPhone(phone) }),

    async loginByPwd({ phone, password }, context) {
      const user = users.withPhone(phone);
      const isRight = await guesses.try(phone, guesserOf(context, user), async () => {
        const typed = passwords.decrypt(password);
        // A number without an account takes as long as one with, so that nobody can tell them apart.
        const isSame = await isPassword(typed ?? '', user?.password || unknownPassword);
        return typed !== undefined && isSame;
      });
      if (!user?.password || !isRight) throw wrongPassword();
      return enter(user, context);
    },

    loginBySms,
    loginBySmsByTencent: loginBySms,

    loginBySec({ token }, context) {
      const phone = identityProviders.carrierNumber(token);
      if (!phone) throw notAuthorised();
      return enter(userWithPhone(phone), context);
    },

    loginByQQ({ openId }, context) {
      if (!identityProviders.confirms(ConnectChannel.QQ, openId)) throw notAuthorised();
      return enterWith(users.withQq(openId), openId, context);
    },

    loginByWechat({ code }, context) {
      const openId = identityProviders.wechatIdentity(code);
      if (!openId) throw notAuthorised();
      return enterWith(users.withWechat(openId), openId, context);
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
