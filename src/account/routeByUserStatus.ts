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

/** A way into an account: the back end's answer (none when it refused), and what the user had typed for it. */
export type Login =
  | { kind: 'oneTap'; reply?: LoginReply }
  | { kind: 'sms' | 'bindPhone'; reply?: LoginReply; phone: string }
  | { kind: 'password'; reply?: LoginReply; phone: string; password: string }
  | { kind: 'qq' | 'wechat'; reply?: LoginConnectReply }
  | { kind: 'initPassword'; reply?: InitReply; password: string }
  | { kind: 'startupRelogin'; reply?: LoginReply };

type AnsweredLogin = Login & { reply: object };

export type LoginServices = Pick<Services, 'store' | 'currentUser' | 'analytics'>;

const events: Record<Login['kind'], string | undefined> = {
  oneTap: 'login_by_sec',
  sms: 'login_by_sms',
  password: 'login_by_pwd',
  qq: 'login_by_qq',
  wechat: 'login_by_wechat',
  bindPhone: 'login_and_bind',
  initPassword: 'init_pwd',
  startupRelogin: undefined,
};

/** Every way into an account ends here: the login is stored, and the account's status says where the user goes. */
export async function routeByUserStatus(services: LoginServices, login: Login): Promise<void> {
  if (isAnswered(login)) {
    await keepLogin(services, login);
    reportLogin(services, login);
    await goOn(services, login);
  } else if (login.kind === 'startupRelogin') {
    await showLoginPage();
  }
}

export const enterMainScreen = (services: LoginServices) => openWithProfile(services, () => '/');

/** Longer than this nobody whose profile the phone still has waits for a newer one. */
const PROFILE_TIMEOUT = 2000;

/** Opens a page once the user's newest profile is there, unless the server ends the session on that occasion. */
export async function openWithProfile({ currentUser }: LoginServices, page: () => RouteName): Promise<void> {
  navigator.pages.preload(page());
  const refresh = currentUser.refreshCurrentUserIfSet();
  const wait = new Promise((resolve) => setTimeout(resolve, PROFILE_TIMEOUT));
  await (currentUser.hasSession ? Promise.race([refresh, wait]) : refresh);
  if (currentUser.token && !currentUser.loggingOut) await navigator.replaceAll(page());
}

export const showLoginPage = () => navigator.replaceAll('/login_login_main');

const isAnswered = (login: Login): login is AnsweredLogin => login.reply !== undefined;

async function keepLogin({ store, currentUser }: LoginServices, login: AnsweredLogin): Promise<void> {
  const { kind, reply } = login;
  if ('userId' in reply) await currentUser.setUserId(reply.userId);
  // Whoever comes from WeChat or QQ without a phone number has no account yet.
  if ('openId' in reply && !reply.token) return;
  if ('token' in reply && kind !== 'startupRelogin') await currentUser.setToken(reply.token);
  await store.setInt('user_status', reply.status);
  if (kind === 'startupRelogin') return;
  // The next start logs in silently with these two: they must never belong to different accounts.
  await store.setString('password', 'password' in login ? login.password : '');
  if (kind !== 'initPassword') await store.setString('phone', phoneOf(login));
}

function phoneOf(login: AnsweredLogin): string {
  if ('phone' in login) return login.phone;
  return 'phone' in login.reply ? login.reply.phone : '';
}

function reportLogin({ currentUser, analytics }: LoginServices, { kind, reply }: AnsweredLogin): void {
  const event = events[kind];
  const userId = 'userId' in reply ? reply.userId : currentUser.userId;
  if (event) analytics.reportAnalyticsEvent(event, { user_id: String(userId) });
}

async function goOn(services: LoginServices, login: AnsweredLogin): Promise<void> {
  const { kind, reply } = login;
  const { status } = reply;
  if (status === UserStatus.NormalUser) {
    await enterMainScreen(services);
  } else if (status === UserStatus.UnsetRequiredProfile) {
    await navigator.replaceAll('/login_init_profile');
  } else if (kind === 'startupRelogin') {
    await showLoginPage();
  } else if (status === UserStatus.UnsetPassword && kind !== 'initPassword') {
    await navigator.replaceAll('/login_init_password', 'phone' in login ? { phone: login.phone } : {});
  } else if (status === UserStatus.UnsetPhoneNumber && 'openId' in reply) {
    const channel = kind === 'qq' ? ConnectChannel.QQ : ConnectChannel.WECHAT;
    openNamedRoute('/login_login_bind', { channel, identity: reply.openId });
  } else {
    showToast(refusal(kind, status));
  }
}

function refusal(kind: Login['kind'], status: UserStatus): string {
  if (status !== UserStatus.FrozenUser) return t('wrongUserStatus', { x: UserStatus[status] });
  const byPhone = kind === 'oneTap' || kind === 'sms' || kind === 'password';
  return t(byPhone ? 'accountBannedForGood' : 'accountSuspended');
}
