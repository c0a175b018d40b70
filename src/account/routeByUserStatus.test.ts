import { create } from '@bufbuild/protobuf';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  InitReplySchema,
  LoginConnectReplySchema,
  LoginReplySchema,
  UserStatus,
} from '@/api/schema/gen/user/v1/user_pb';
import { routeAfterStart } from './routeAfterStart';
import { type Login, routeByUserStatus } from './routeByUserStatus';
import { startTestAccount } from './testAccount';

const { UnsetPhoneNumber, UnsetPassword, UnsetRequiredProfile, NormalUser, FrozenUser, ArchivedUser } =
  UserStatus;

const reply = (status: UserStatus) =>
  create(LoginReplySchema, { userId: 9, status, token: 'token-9', phone: '13900000009' });
const connectReply = (status: UserStatus, token = 'token-9') =>
  create(LoginConnectReplySchema, { userId: 9, status, token, openId: 'open-9' });

const entered = { phone: '13900000001' };
const login = '/login_login_main';
const suspended = '该账号由于违反用户条款，已被禁止使用';
const suspendedForGood = '该账号由于违反用户条款，已被永久封禁';

it.each<[account: string, page: string, args: object, Login, toast?: string]>([
  ['a complete account', '/', {}, { kind: 'oneTap', reply: reply(NormalUser) }],
  [
    'an account without a profile',
    '/login_init_profile',
    {},
    { kind: 'oneTap', reply: reply(UnsetRequiredProfile) },
  ],
  [
    'an account without a password',
    '/login_init_password',
    entered,
    { kind: 'sms', ...entered, reply: reply(UnsetPassword) },
  ],
  [
    'a WeChat account without a phone number',
    '/login_login_bind',
    { channel: 2, identity: 'open-9' },
    { kind: 'wechat', reply: connectReply(UnsetPhoneNumber, '') },
  ],
  [
    'a QQ account without a phone number',
    '/login_login_bind',
    { channel: 1, identity: 'open-9' },
    { kind: 'qq', reply: connectReply(UnsetPhoneNumber, '') },
  ],
  [
    'an account with an unexpected status',
    login,
    {},
    { kind: 'sms', ...entered, reply: reply(UnsetPhoneNumber) },
    '错误的状态：UnsetPhoneNumber，请联系管理员',
  ],
  ['a banned account (by phone)', login, {}, { kind: 'oneTap', reply: reply(FrozenUser) }, suspendedForGood],
  ['a banned account (by WeChat)', login, {}, { kind: 'wechat', reply: connectReply(FrozenUser) }, suspended],
  [
    'an archived account',
    login,
    {},
    { kind: 'initPassword', password: 'p', reply: create(InitReplySchema, { status: ArchivedUser }) },
    '错误的状态：ArchivedUser，请联系管理员',
  ],
  ['an account that the server rejects', login, {}, { kind: 'sms', ...entered, reply: undefined }],
])('logging in to %s leads to the page %s', async (_, page, args, attempt, toast) => {
  const phone = await startTestAccount();
  await routeByUserStatus(phone.services, attempt);
  expect(phone.page).toEqual([page, args]);
  expect(phone.toast).toBe(toast);
});

it('a login never leaves the phone number and the password of different accounts in the storage', async () => {
  const { services } = await startTestAccount({ preferences: { phone: '13900000002', password: 'other' } });
  const { store, currentUser } = services;
  const stored = () => [currentUser.token, store.getString('phone'), store.getString('password')];
  const previousLogin = ['', '13900000002', 'other'];
  expect(stored()).toEqual(previousLogin);
  await routeByUserStatus(services, { kind: 'wechat', reply: connectReply(UnsetPhoneNumber, '') });
  expect(stored()).toEqual(previousLogin);

  await routeByUserStatus(services, { kind: 'wechat', reply: connectReply(NormalUser) });
  expect(stored()).toEqual(['token-9', '', '']);
  await routeByUserStatus(services, { kind: 'oneTap', reply: reply(UnsetPassword) });
  expect(stored()).toEqual(['token-9', '13900000009', '']);
  const status = create(InitReplySchema, { status: UnsetRequiredProfile });
  await routeByUserStatus(services, { kind: 'initPassword', reply: status, password: 'own' });
  expect(stored()).toEqual(['token-9', '13900000009', 'own']);
  await routeByUserStatus(services, { kind: 'sms', ...entered, reply: reply(NormalUser) });
  expect(stored()).toEqual(['token-9', entered.phone, '']);
});

it.each<[page: string, when: string, Record<string, unknown>, UserStatus | undefined, calls: string[]]>([
  [login, 'nobody is logged in', { password: 'p', ...entered }, undefined, []],
  ['/', 'the account is complete', { token: 't', user_status: 4 }, undefined, ['GetProfile']],
  [
    '/login_init_password',
    'the account has no password yet',
    { token: 't2', user_status: 2 },
    undefined,
    ['GetProfile'],
  ],
  [
    '/login_init_profile',
    'the account has no profile yet',
    { token: 't', user_status: 3, password: 'p', ...entered },
    UnsetRequiredProfile,
    ['LoginByPwd'],
  ],
  [
    login,
    'the account has no profile yet and no password is stored',
    { token: 't', user_status: 3, ...entered },
    undefined,
    [],
  ],
  [
    login,
    'the account was banned since the last start',
    { token: 't', user_status: 3, password: 'p', ...entered },
    FrozenUser,
    ['LoginByPwd'],
  ],
  [
    login,
    'the server rejects the stored password',
    { token: 't', user_status: 3, password: 'p', ...entered },
    undefined,
    ['LoginByPwd'],
  ],
])('the app starts with the page %s if %s', async (page, _, preferences, status, calls) => {
  const phone = await startTestAccount({
    preferences,
    login: {
      loginByPwd(request) {
        expect(request).toMatchObject({ phone: entered.phone, areaCode: '86', password: 'p' });
        if (status === undefined) throw new Error('refused');
        return reply(status);
      },
    },
  });
  await routeAfterStart(phone.services);
  expect(phone.page[0]).toBe(page);
  expect(phone.calls.filter((call) => !call.startsWith('crash'))).toEqual(calls);
  // The login at start only fetches the account's status. The session must keep its token.
  expect(phone.services.currentUser.token).toBe(preferences.token ?? '');
});

it.each<[string, UserStatus, page: string]>([
  ['the password', UnsetRequiredProfile, '/login_init_profile'],
  ['the password and the profile', NormalUser, '/'],
])('the app skips the sign-up steps at start if %s were set on another device', async (_, status, page) => {
  const phone = await startTestAccount({
    preferences: { token: `t-${status}`, user_status: UnsetPassword },
    user: { getProfile: () => ({ userId: 9, imUid: 'quon-9', status }) },
  });
  await routeAfterStart(phone.services);
  expect(phone.page[0]).toBe(page);
});

it("while the server doesn't respond, the app opens only if the user's profile is cached", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const start = async (replies?: Record<string, unknown>) => {
    const phone = await startTestAccount({
      preferences: { token: 'silent', user_status: 4 },
      replies,
      user: { getProfile: () => new Promise(() => {}) },
    });
    void routeAfterStart(phone.services);
    await vi.advanceTimersByTimeAsync(2000);
    return phone.page[0];
  };
  expect(await start({ profile: { userId: 9, imUid: 'quon-9' } })).toBe('/');
  vi.advanceTimersByTime(3000);
  expect(await start()).toBe(login);
});
