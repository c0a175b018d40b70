import type { Backend } from '../backend';
import { failedPrecondition } from '../gateway/errors';
import { deleteAccount } from './deleteAccount';
import type { LoginMethod } from './users';

export const linkedToOtherUser = () =>
  failedPrecondition('该账号已绑定其他用户', 'This account is already linked to another user');
const phoneInUse = () => failedPrecondition('该手机号已被使用', 'This number is already in use');

/**
 * Links a phone number, WeChat account or QQ account, with which the user can then log in. Throws an error if
 * another account already uses this login method. But if that account has neither a password nor a profile,
 * deletes the account instead: users create such accounts by mistake when they log in with a new method.
 */
export function linkLoginMethod(backend: Backend, userId: number, method: LoginMethod, value: string): void {
  const { users, newLoginMethods } = backend;
  const holder = users.withLogin(method, value);
  if (holder && holder.id !== userId) {
    const isInUse = holder.password !== '' || holder.profileComplete;
    if (isInUse) throw method === 'phone' ? phoneInUse() : linkedToOtherUser();
    deleteAccount(backend, holder.id);
  }
  newLoginMethods.add(users.getExisting(userId), method, value);
}
