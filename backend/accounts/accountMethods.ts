import type { ServiceImpl } from '@connectrpc/connect';
import { FaceAuthStatus, type User } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { dateTimeText } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { removeUploads } from '../media/files';
import { banTypes } from '../moderation/bans';
import { faceStatusOf } from '../people/personCard';
import { Guesses, guesserOf } from './guesses';
import { badPhone, isPhone, statusOf, wrongCode } from './loginService';
import { hashPassword, isPassword } from './passwords';
import { makeRoom } from './userConnectService';

const badPassword = () => invalidArgument('密码格式不正确，请重试', 'Invalid password. Try another one');

/** The part of the user service that is about the account: phone, password, restrictions, verification, leaving. */
export function accountMethods(backend: Backend): Partial<ServiceImpl<typeof User>> {
  const { users, sessions, passwords, smsCodes, newKeys, bans, now } = backend;

  const guesses = new Guesses(now, [['number', 10]]);

  const isPasswordOf = (userId: number, ciphertext: string) =>
    isPassword(passwords.decrypt(ciphertext) ?? '', users.get(userId)!.password);

  /** Whether one of them is right. Whoever holds somebody's phone for a moment can't find out his password with it. */
  const knowsPassword = (userId: number, ...typed: string[]) =>
    guesses.try(String(userId), { address: '' }, async () =>
      (await Promise.all(typed.map((ciphertext) => isPasswordOf(userId, ciphertext)))).includes(true),
    );

  const newPassword = async (ciphertext: string) => {
    const password = passwords.decrypt(ciphertext);
    if (!password || password.length < 6) throw badPassword();
    return hashPassword(password);
  };

  const updatePhone: ServiceImpl<typeof User>['updatePhone'] = async ({ newPhone, code }, context) => {
    const { userId } = callerOf(context);
    if (!isPhone(newPhone)) throw badPhone();
    const holder = users.withPhone(newPhone);
    // A phone that missed the answer asks again.
    if (holder?.id === userId) return {};
    const guesser = guesserOf(context, holder);
    if (!(await smsCodes.accept(newPhone, code, guesser))) throw wrongCode();
    if (!makeRoom(backend, users.withPhone(newPhone), userId))
      throw failedPrecondition('该手机号已被使用', 'This number is already in use');
    newKeys.add(users.get(userId)!, 'phone', newPhone);
    return {};
  };

  return {
    logout(_, context) {
      sessions.end(callerOf(context).token);
      backend.messenger.disconnectStrangers();
      return { ok: true };
    },

    // Whether the number is taken hears only who has it in his hands.
    checkPhone: ({ phone }) => ({ ok: isPhone(phone) }),
    updatePhone,
    updatePhoneByTencent: updatePhone,

    async initPwd({ password }, context) {
      const { userId } = callerOf(context);
      const user = users.get(userId)!;
      // A phone that missed the answer asks again.
      const isSame = user.password && (await knowsPassword(userId, password));
      if (isSame) return { status: statusOf(backend, user) };
      if (user.password) throw failedPrecondition('密码已设置', 'A password is already set');
      return { status: statusOf(backend, users.patch(userId, { password: await newPassword(password) })) };
    },

    async updatePassword({ oldPwd, newPwd }, context) {
      const { userId, token } = callerOf(context);
      if (!(await knowsPassword(userId, oldPwd, newPwd))) throw invalidArgument('密码错误', 'Wrong password');
      // A phone that missed the answer asks again, and one that changes it to itself only asks whether it is right.
      if (await isPasswordOf(userId, newPwd)) return {};
      users.patch(userId, { password: await newPassword(newPwd) });
      // Most likely somebody else knows the old one.
      sessions.endAll(userId, token);
      backend.messenger.disconnectStrangers();
      return {};
    },

    deregister({ reason, personalReason }, context) {
      const { userId } = callerOf(context);
      const restricted = Object.keys(banTypes).some((kind) => bans.of(userId, kind as keyof typeof banTypes));
      if (restricted) {
        throw failedPrecondition(
          '账号处于限制期内，暂时无法注销',
          'Your account is restricted and can’t be deleted yet',
        );
      }
      backend.reports.file('deregister', userId, { reason, personalReason });
      users.leave(userId, now());
      removeUploads(backend, userId);
      backend.notices.withdrawAll(userId);
      sessions.endAll(userId);
      backend.messenger.disconnect(userId);
      return {};
    },

    getBanInfoList(_, context) {
      const { userId } = callerOf(context);
      const list = Object.entries(banTypes).flatMap(([kind, banType]) => {
        const ban = bans.of(userId, kind as keyof typeof banTypes);
        if (!ban) return [];
        const endTime = ban.until === undefined ? '' : dateTimeText(ban.until);
        return [{ banType, isBan: true, reason: ban.reason, isPermanent: ban.until === undefined, endTime }];
      });
      return { list };
    },

    getIsFace: (_, context) => ({ isFace: users.get(callerOf(context).userId)!.profile.isFace }),
    getVerifyStatus: (_, context) => ({ status: faceStatusOf(users.get(callerOf(context).userId)!) }),

    faceVerifyNew({ photo }, context) {
      const { userId } = callerOf(context);
      if (!backend.media.isOwn(backend.media.pathOf(photo), userId)) {
        throw invalidArgument('未收到照片，请重试', 'Photo not received. Try again');
      }
      backend.reviews.submit('face', userId);
      const faceStatus = FaceAuthStatus.FaceAuthStatus_Pending;
      users.patch(userId, { faceStatus, checkedAvatar: users.get(userId)!.profile.avatar });
      return { status: faceStatus };
    },
  };
}
