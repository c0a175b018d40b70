import type { ServiceImpl } from '@connectrpc/connect';
import { FaceAuthStatus, type User } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { dateTimeText } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { removeUploads } from '../media/files';
import { banTypes } from '../moderation/bans';
import { faceStatusOf } from '../people/personCard';
import { AttemptLimiter, attemptSourceOf } from './attemptLimiter';
import { badPhone, isPhone, statusOf, wrongCode } from './loginService';
import { hashPassword, verifyPassword } from './passwords';
import { releaseIfAbandoned } from './userConnectService';

const badPassword = () => invalidArgument('密码格式不正确，请重试', 'Invalid password. Try another one');

/** The methods of the user service for the account itself: phone, password, bans, verification, and deletion. */
export function accountMethods(backend: Backend): Partial<ServiceImpl<typeof User>> {
  const { users, sessions, passwords, smsCodes, newLoginMethods, bans, now } = backend;

  const attempts = new AttemptLimiter(now, [['account', 10]]);

  const isPasswordOf = (userId: number, ciphertext: string) =>
    verifyPassword(passwords.decrypt(ciphertext) ?? '', users.get(userId)!.password);

  /** Whether one of the passwords is right. Limits the attempts, in case somebody else holds the user's phone. */
  const knowsPassword = (userId: number, ...typed: string[]) =>
    attempts.try(String(userId), { address: '' }, async () =>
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
    // The app repeats the request if the response got lost.
    if (holder?.id === userId) return {};
    const source = attemptSourceOf(context, holder);
    if (!(await smsCodes.accept(newPhone, code, source))) throw wrongCode();
    if (!releaseIfAbandoned(backend, users.withPhone(newPhone), userId))
      throw failedPrecondition('该手机号已被使用', 'This number is already in use');
    newLoginMethods.add(users.get(userId)!, 'phone', newPhone);
    return {};
  };

  return {
    logout(_, context) {
      sessions.end(callerOf(context).token);
      backend.messenger.disconnectLoggedOut();
      return { ok: true };
    },

    // Doesn't reveal whether the number has an account. `updatePhone` does, but requires the code from that phone.
    checkPhone: ({ phone }) => ({ ok: isPhone(phone) }),
    updatePhone,
    updatePhoneByTencent: updatePhone,

    async initPwd({ password }, context) {
      const { userId } = callerOf(context);
      const user = users.get(userId)!;
      // The app repeats the request if the response got lost.
      const isSame = user.password && (await knowsPassword(userId, password));
      if (isSame) return { status: statusOf(backend, user) };
      if (user.password) throw failedPrecondition('密码已设置', 'A password is already set');
      return { status: statusOf(backend, users.patch(userId, { password: await newPassword(password) })) };
    },

    async updatePassword({ oldPwd, newPwd }, context) {
      const { userId, token } = callerOf(context);
      if (!(await knowsPassword(userId, oldPwd, newPwd))) throw invalidArgument('密码错误', 'Wrong password');
      // The app repeats a request whose response got lost. It also sends the same password twice, just to check it.
      if (await isPasswordOf(userId, newPwd)) return {};
      users.patch(userId, { password: await newPassword(newPwd) });
      // Somebody else may know the old password.
      sessions.endAll(userId, token);
      backend.messenger.disconnectLoggedOut();
      return {};
    },

    deregister({ reason, personalReason }, context) {
      const { userId } = callerOf(context);
      const isRestricted = Object.keys(banTypes).some((kind) =>
        bans.of(userId, kind as keyof typeof banTypes),
      );
      if (isRestricted) {
        throw failedPrecondition(
          '账号处于限制期内，暂时无法注销',
          'Your account is restricted and can’t be deleted yet',
        );
      }
      backend.reports.add('deregister', userId, { reason, personalReason });
      users.deleteAccount(userId, now());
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
