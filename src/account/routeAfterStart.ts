import { UserLogin } from '@/api/client/user';
import { UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { RouteName } from '@/app/navigation/routeTable';
import { enterMainScreen, openWithProfile, showLoginPage } from './enterMainScreen';
import { type LoginServices, routeByUserStatus } from './routeByUserStatus';

/**
 * If the user has already set the password on another device, the app opens the page for the account's
 * current status.
 */
const pageAfterPassword: { [Status in UserStatus]?: RouteName } = {
  [UserStatus.UnsetRequiredProfile]: '/login_init_profile',
  [UserStatus.NormalUser]: '/',
};

/** Opens the main screen, the next step of an unfinished sign-up, or the login page. */
export async function routeAfterStart(services: LoginServices): Promise<void> {
  const { store, currentUser } = services;
  if (!currentUser.token) return showLoginPage();
  const status: UserStatus = store.getInt('user_status');
  if (status === UserStatus.NormalUser) return enterMainScreen(services);
  if (status === UserStatus.UnsetPassword) {
    const getPage = () => pageAfterPassword[currentUser.profile.status] ?? '/login_init_password';
    return openWithProfile(services, getPage);
  }

  const phone = store.getString('phone');
  const password = store.getString('password');
  if (!phone || !password) return showLoginPage();
  const reply = await UserLogin.loginByPassword(password, phone);
  return routeByUserStatus(services, { kind: 'startupRelogin', reply });
}
