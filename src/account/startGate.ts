import { UserLogin } from '@/api/client/user';
import { UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import {
  enterMainScreen,
  type LoginServices,
  openWithProfile,
  routeByUserStatus,
  showLoginPage,
} from './routeByUserStatus';

/** Where a start leads once the consent is given: into the app, to what the account still lacks, or to the login. */
export async function routeAfterStart(services: LoginServices): Promise<void> {
  const { store, currentUser } = services;
  if (!currentUser.token) return showLoginPage();
  const status: UserStatus = store.getInt('user_status');
  if (status === UserStatus.NormalUser) return enterMainScreen(services);
  if (status === UserStatus.UnsetPassword) return openWithProfile(services, '/login_init_password');

  const [phone, password] = [store.getString('phone'), store.getString('password')];
  if (!phone || !password) return showLoginPage();
  // Only the account's status is asked for: the old token stays in use.
  const reply = await UserLogin.loginByPassword(password, phone);
  return routeByUserStatus(services, { kind: 'startupRelogin', reply });
}
