import {
  ConnectChannel,
  type InitReply,
  type LoginConnectReply,
  type LoginReply,
  UserStatus,
} from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { RouteName } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';

/** A login attempt: what the user has entered, and the server's reply, unless the login failed. */
export type Login =
  | { kind: 'oneTap'; reply?: LoginReply }
  | { kind: 'sms' | 'bindPhone'; reply?: LoginReply; phone: string }
  | { kind: 'password'; reply?: LoginReply; phone: string; password: string }
  | { kind: 'qq' | 'wechat'; reply?: LoginConnectReply }
  | { kind: 'initPassword'; reply?: InitReply; password: string }
  | { kind: 'startupRelogin'; reply?: LoginReply };

type SuccessfulLogin = Login & { reply: object };

export type LoginServices = Pick<Services, 'store' | 'currentUser' | 'analytics'>;

const analyticsEvents: Record<Login['kind'], string | undefined> = {
  oneTap: 'login_by_sec',
  sms: 'login_by_sms',
  password: 'login_by_pwd',
  qq: 'login_by_qq',
  wechat: 'login_by_wechat',
  bindPhone: 'login_and_bind',
  initPassword: 'init_pwd',
  startupRelogin: undefined,
};

/** Completes all kinds of logins: stores the login, and opens the page that fits the account's status. */
export async function routeByUserStatus(services: LoginServices, login: Login): Promise<void> {
  if (!isSuccessful(login)) {
    // After all other failed logins, the user stays on the page and can try again.
    if (login.kind === 'startupRelogin') await showLoginPage();
    return;
  }
  await storeLogin(services, login);
  reportLogin(services, login);
  await openNextPage(services, login);
}

export const enterMainScreen = (services: LoginServices) => openWithProfile(services, () => '/');

/** If the server hasn't answered after this time, the app opens with the cached profile, if there is one. */
const PROFILE_TIMEOUT_MS = 2000;

/** Refreshes the user's profile and then opens a page, unless the server ends the session instead. */
export async function openWithProfile(
  { currentUser }: LoginServices,
  getPage: () => RouteName,
): Promise<void> {
  navigator.pages.preload(getPage());
  const refresh = currentUser.refreshCurrentUserIfSet();
  const timeout = new Promise((resolve) => setTimeout(resolve, PROFILE_TIMEOUT_MS));
  await (currentUser.hasSession ? Promise.race([refresh, timeout]) : refresh);
  if (currentUser.token && !currentUser.loggingOut) await navigator.replaceAll(getPage());
}

export const showLoginPage = () => navigator.replaceAll('/login_login_main');

const isSuccessful = (login: Login): login is SuccessfulLogin => login.reply !== undefined;

async function storeLogin({ store, currentUser }: LoginServices, login: SuccessfulLogin): Promise<void> {
  const { kind, reply } = login;
  if ('userId' in reply) await currentUser.setUserId(reply.userId);
  // WeChat and QQ users who haven't added a phone number yet have no account.
  if ('openId' in reply && !reply.token) return;
  if ('token' in reply && kind !== 'startupRelogin') await currentUser.setToken(reply.token);
  await store.setInt('user_status', reply.status);
  if (kind === 'startupRelogin') return;
  // The next start may log in with the stored phone number and password, so they must belong to the same
  // account.
  await store.setString('password', 'password' in login ? login.password : '');
  if (kind !== 'initPassword') await store.setString('phone', phoneOf(login));
}

function phoneOf(login: SuccessfulLogin): string {
  if ('phone' in login) return login.phone;
  return 'phone' in login.reply ? login.reply.phone : '';
}

function reportLogin({ currentUser, analytics }: LoginServices, { kind, reply }: SuccessfulLogin): void {
  const event = analyticsEvents[kind];
  const userId = 'userId' in reply ? reply.userId : currentUser.userId;
  if (event) analytics.reportAnalyticsEvent(event, { user_id: String(userId) });
}

async function openNextPage(services: LoginServices, login: SuccessfulLogin): Promise<void> {
  const { kind, reply } = login;
  const { status } = reply;
  if (status === UserStatus.NormalUser) return enterMainScreen(services);
  if (status === UserStatus.UnsetRequiredProfile) return navigator.replaceAll('/login_init_profile');
  if (kind === 'startupRelogin') return showLoginPage();
  if (status === UserStatus.UnsetPassword && kind !== 'initPassword') {
    return navigator.replaceAll('/login_init_password', 'phone' in login ? { phone: login.phone } : {});
  }
  if (status === UserStatus.UnsetPhoneNumber && 'openId' in reply) {
    const channel = kind === 'qq' ? ConnectChannel.QQ : ConnectChannel.WECHAT;
    void openNamedRoute('/login_login_bind', { channel, identity: reply.openId });
    return;
  }
  showToast(rejectionText(kind, status));
}

function rejectionText(kind: Login['kind'], status: UserStatus): string {
  if (status !== UserStatus.FrozenUser) return t('wrongUserStatus', { x: UserStatus[status] });
  const isByPhone = kind === 'oneTap' || kind === 'sms' || kind === 'password';
  return t(isByPhone ? 'accountBannedForGood' : 'accountSuspended');
}
