import { UserLogin } from '@/api/client/user';
import { UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { RouteName } from '@/app/navigation/routeTable';
import {
  enterMainScreen,
  type LoginServices,
  openWithProfile,
  routeByUserStatus,
  showLoginPage,
} from './routeByUserStatus';

/** By what the server says: the password may have been set on another phone, or its answer got lost. */
const stepsDone: { [Status in UserStatus]?: RouteName } = {
  [UserStatus.UnsetRequiredProfile]: '/login_init_profile',
  [UserStatus.NormalUser]: '/',
};

/** Where a start leads once the consent is given: into the app, to what the account still lacks, or to the login. */
export async function routeAfterStart(services: LoginServices): Promise<void> {
  const { store, currentUser } = services;
  if (!currentUser.token) return showLoginPage();
  const status: UserStatus = store.getInt('user_status');
  if (status === UserStatus.NormalUser) return enterMainScreen(services);
  if (status === UserStatus.UnsetPassword) {
    return openWithProfile(services, () => stepsDone[currentUser.profile.status] ?? '/login_init_password');
  }

  const [phone, password] = [store.getString('phone'), store.getString('password')];
  if (!phone || !password) return showLoginPage();
  // Only the account's status is asked for: the old token stays in use.
  const reply = await UserLogin.loginByPassword(password, phone);
  return routeByUserStatus(services, { kind: 'startupRelogin', reply });
}
