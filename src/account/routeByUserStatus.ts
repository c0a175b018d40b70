import {
  ConnectChannel,
  type InitReply,
  type LoginConnectReply,
  type LoginReply,
  UserStatus,
} from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { enterMainScreen, showLoginPage } from './enterMainScreen';

/**
 * A login attempt: what the user has entered, and the server's reply. The reply is missing if the login
 * failed.
 */
export type Login = UserLogin | { kind: 'startupRelogin'; reply?: LoginReply };

type UserLogin =
  | { kind: 'oneTap'; reply?: LoginReply }
  | { kind: 'sms' | 'bindPhone'; reply?: LoginReply; phone: string }
  | { kind: 'password'; reply?: LoginReply; phone: string; password: string }
  | { kind: 'qq' | 'wechat'; reply?: LoginConnectReply }
  | { kind: 'initPassword'; reply?: InitReply; password: string };

type SuccessfulLogin = UserLogin & { reply: object };

export type LoginServices = Pick<Services, 'store' | 'currentUser' | 'analytics'>;

const analyticsEvents: Record<UserLogin['kind'], string> = {
  oneTap: 'login_by_sec',
  sms: 'login_by_sms',
  password: 'login_by_pwd',
  qq: 'login_by_qq',
  wechat: 'login_by_wechat',
  bindPhone: 'login_and_bind',
  initPassword: 'init_pwd',
};

/** The message that users see when they log in to a banned account. */
const bannedTexts: Record<UserLogin['kind'], TextKey> = {
  oneTap: 'accountBannedForGood',
  sms: 'accountBannedForGood',
  password: 'accountBannedForGood',
  qq: 'accountSuspended',
  wechat: 'accountSuspended',
  bindPhone: 'accountSuspended',
  initPassword: 'accountSuspended',
};

/** Completes a login: stores it on the phone, and opens the page that fits the account's status. */
export async function routeByUserStatus(services: LoginServices, login: Login): Promise<void> {
  if (login.kind === 'startupRelogin') return continueSession(services, login.reply);
  // After a failed login, the user stays on the page and can try again.
  if (!isSuccessful(login)) return;
  await storeLogin(services, valuesToStore(login));
  const { currentUser, analytics } = services;
  analytics.reportAnalyticsEvent(analyticsEvents[login.kind], { user_id: String(currentUser.userId) });
  await openNextPage(services, login);
}

/**
 * At startup, the app logs in only to fetch the account's current status. The session keeps its old token.
 */
async function continueSession(services: LoginServices, reply: LoginReply | undefined): Promise<void> {
  if (!reply) return showLoginPage();
  const { userId, status } = reply;
  await storeLogin(services, { userId, status });
  if (status === UserStatus.NormalUser) return enterMainScreen(services);
  if (status === UserStatus.UnsetRequiredProfile) return navigator.replaceAll('/login_init_profile');
  return showLoginPage();
}

const isSuccessful = (login: UserLogin): login is SuccessfulLogin => login.reply !== undefined;

/** The values that a login stores on the phone. Undefined fields keep their stored value. */
interface StoredLogin {
  userId?: number;
  token?: string;
  status?: UserStatus;
  /**
   * The app can log in with the phone number and password automatically when it starts, so both must belong
   * to the same account.
   */
  phone?: string;
  password?: string;
}

function valuesToStore(login: SuccessfulLogin): StoredLogin {
  if (login.kind === 'initPassword') return { status: login.reply.status, password: login.password };
  const { userId, token, status } = login.reply;
  const session = { userId, token, status };
  switch (login.kind) {
    case 'oneTap':
      return { ...session, phone: login.reply.phone, password: '' };
    case 'sms':
    case 'bindPhone':
      return { ...session, phone: login.phone, password: '' };
    case 'password':
      return { ...session, phone: login.phone, password: login.password };
    case 'qq':
    case 'wechat':
      // Users who haven't added a phone number yet have no account, and get no token.
      return token ? { ...session, phone: '', password: '' } : { userId };
  }
}

async function storeLogin({ store, currentUser }: LoginServices, login: StoredLogin): Promise<void> {
  const { userId, token, status, phone, password } = login;
  if (userId !== undefined) await currentUser.setUserId(userId);
  if (token !== undefined) await currentUser.setToken(token);
  if (status !== undefined) await store.setInt('user_status', status);
  if (password !== undefined) await store.setString('password', password);
  if (phone !== undefined) await store.setString('phone', phone);
}

async function openNextPage(services: LoginServices, login: SuccessfulLogin): Promise<void> {
  const { kind, reply } = login;
  switch (reply.status) {
    case UserStatus.NormalUser:
      return enterMainScreen(services);
    case UserStatus.UnsetRequiredProfile:
      return navigator.replaceAll('/login_init_profile');
    case UserStatus.UnsetPassword:
      if (kind === 'initPassword') break;
      return navigator.replaceAll('/login_init_password', 'phone' in login ? { phone: login.phone } : {});
    case UserStatus.UnsetPhoneNumber:
      if (kind !== 'qq' && kind !== 'wechat') break;
      return openBindPhonePage(kind, login.reply.openId);
    case UserStatus.FrozenUser:
      return showToast(t(bannedTexts[kind]));
  }
  showToast(t('wrongUserStatus', { x: UserStatus[reply.status] }));
}

function openBindPhonePage(kind: 'qq' | 'wechat', openId: string): void {
  const channel = kind === 'qq' ? ConnectChannel.QQ : ConnectChannel.WECHAT;
  void openNamedRoute('/login_login_bind', { channel, identity: openId });
}
