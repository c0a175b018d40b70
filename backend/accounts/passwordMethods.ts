import type { ServiceImpl } from '@connectrpc/connect';
import type { User } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { statusOf } from '../people/userStatus';
import { AttemptLimiter } from './attemptLimiter';
import { hashPassword, verifyPassword } from './passwords';

const MIN_PASSWORD_LENGTH = 6;
const MAX_ATTEMPTS = 10;

/**
 * The user service's methods for passwords, which the app sends encrypted. The app repeats a request if the
 * response got lost, so a second request with the same new password must succeed.
 */
export function passwordMethods(backend: Backend): Partial<ServiceImpl<typeof User>> {
  const { users, sessions, passwords, messenger, now } = backend;

  /** Prevents somebody who holds the user's unlocked phone from guessing the password. */
  const attempts = new AttemptLimiter(now, [{ scope: 'account', max: MAX_ATTEMPTS }]);

  const isCurrentPassword = (userId: number, encrypted: string): Promise<boolean> =>
    verifyPassword(passwords.decrypt(encrypted) ?? '', users.getExisting(userId).password);

  const knowsPassword = (userId: number, candidates: string[]): Promise<boolean> =>
    attempts.try(String(userId), { address: '' }, async () => {
      const matches = await Promise.all(candidates.map((encrypted) => isCurrentPassword(userId, encrypted)));
      return matches.includes(true);
    });

  const savePassword = async (userId: number, encrypted: string) => {
    const password = passwords.decrypt(encrypted);
    if (!password || password.length < MIN_PASSWORD_LENGTH)
      throw invalidArgument('密码格式不正确，请重试', 'Invalid password. Try another one');
    return users.patch(userId, { password: await hashPassword(password) });
  };

  return {
    async initPwd({ password }, context) {
      const { userId } = callerOf(context);
      const user = users.getExisting(userId);
      if (!user.password) return { status: statusOf(backend, await savePassword(userId, password)) };
      const isRepeated = await knowsPassword(userId, [password]);
      if (!isRepeated) throw failedPrecondition('密码已设置', 'A password is already set');
      return { status: statusOf(backend, user) };
    },

    async updatePassword({ oldPwd, newPwd }, context) {
      const { userId, token } = callerOf(context);
      if (!(await knowsPassword(userId, [oldPwd, newPwd])))
        throw invalidArgument('密码错误', 'Wrong password');
      // Nothing changes if the app repeats a request, or if it sends the current password as `oldPwd` and
      // `newPwd` only to check it.
      const isUnchanged = await isCurrentPassword(userId, newPwd);
      if (isUnchanged) return {};
      await savePassword(userId, newPwd);
      // Logs out all other devices, because somebody else may know the old password.
      sessions.endAll(userId, token);
      messenger.disconnectLoggedOut();
      return {};
    },
  };
}
