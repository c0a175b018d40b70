import type { Backend } from '../backend';
import { failedPrecondition } from '../gateway/errors';
import type { LoginMethod } from './users';

export const linkedToOtherUser = () =>
  failedPrecondition('该账号已绑定其他用户', 'This account is already linked to another user');
const phoneInUse = () => failedPrecondition('该手机号已被使用', 'This number is already in use');

/**
 * Lets a user log in with this phone number, or with this WeChat or QQ account. If it belongs to another
 * account that has neither a password nor a profile yet, that account is deleted: users create one by mistake
 * when they log in with a new method. Throws an error if the other account is in use.
 */
export function linkLoginMethod(backend: Backend, userId: number, method: LoginMethod, value: string): void {
  const { users, sessions, newLoginMethods, now } = backend;
  const holder = users.withLogin(method, value);
  if (holder && holder.id !== userId) {
    const isInUse = holder.password !== '' || holder.profileComplete;
    if (isInUse) throw method === 'phone' ? phoneInUse() : linkedToOtherUser();
    users.deleteAccount(holder.id, now());
    sessions.endAll(holder.id);
  }
  newLoginMethods.add(users.getExisting(userId), method, value);
}
