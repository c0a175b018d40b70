import { create } from '@bufbuild/protobuf';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  InitReplySchema,
  LoginConnectReplySchema,
  LoginReplySchema,
  UserStatus,
} from '@/api/schema/gen/user/v1/user_pb';
import { type Login, routeByUserStatus } from './routeByUserStatus';
import { routeAfterStart } from './startGate';
import { startTestAccount } from './testAccount';

const { UnsetPhoneNumber, UnsetPassword, UnsetRequiredProfile, NormalUser, FrozenUser, ArchivedUser } =
  UserStatus;

const reply = (status: UserStatus) =>
  create(LoginReplySchema, { userId: 9, status, token: 'token-9', phone: '13900000009' });
const connectReply = (status: UserStatus, token = 'token-9') =>
  create(LoginConnectReplySchema, { userId: 9, status, token, openId: 'open-9' });

const typed = { phone: '13900000001' };
const login = '/login_login_main';
const suspended = '该账号由于违反用户条款，已被禁止使用';
const suspendedForGood = '该账号由于违反用户条款，已被永久封禁';

it.each<[string, Login, page: string, args: object, toast?: string]>([
  ['a complete account', { kind: 'oneTap', reply: reply(NormalUser) }, '/', {}],
  ['no profile yet', { kind: 'oneTap', reply: reply(UnsetRequiredProfile) }, '/login_init_profile', {}],
  ['no password yet', { kind: 'sms', ...typed, reply: reply(UnsetPassword) }, '/login_init_password', typed],
  [
    'WeChat without a phone',
    { kind: 'wechat', reply: connectReply(UnsetPhoneNumber, '') },
    '/login_login_bind',
    { channel: 2, identity: 'open-9' },
  ],
  [
    'QQ without a phone',
    { kind: 'qq', reply: connectReply(UnsetPhoneNumber, '') },
    '/login_login_bind',
    { channel: 1, identity: 'open-9' },
  ],
  [
    'a status that makes no sense here',
    { kind: 'sms', ...typed, reply: reply(UnsetPhoneNumber) },
    login,
    {},
    '错误的状态：UnsetPhoneNumber，请联系管理员',
  ],
  ['banned, by phone', { kind: 'oneTap', reply: reply(FrozenUser) }, login, {}, suspendedForGood],
  ['banned, by WeChat', { kind: 'wechat', reply: connectReply(FrozenUser) }, login, {}, suspended],
  [
    'archived',
    { kind: 'initPassword', password: 'p', reply: create(InitReplySchema, { status: ArchivedUser }) },
    login,
    {},
    '错误的状态：ArchivedUser，请联系管理员',
  ],
  ['refused', { kind: 'sms', ...typed, reply: undefined }, login, {}],
])('%s', async (_, answered, page, args, toast) => {
  const phone = await startTestAccount();
  await routeByUserStatus(phone.services, answered);
  expect(phone.page).toEqual([page, args]);
  expect(phone.toast).toBe(toast);
});

it('never keeps the phone number and the password of different accounts', async () => {
  const { services } = await startTestAccount({ preferences: { phone: '13900000002', password: 'other' } });
  const { store, currentUser } = services;
  const stored = () => [currentUser.token, store.getString('phone'), store.getString('password')];
  const earlier = ['', '13900000002', 'other'];
  expect(stored()).toEqual(earlier);
  await routeByUserStatus(services, { kind: 'wechat', reply: connectReply(UnsetPhoneNumber, '') });
  expect(stored()).toEqual(earlier);

  await routeByUserStatus(services, { kind: 'wechat', reply: connectReply(NormalUser) });
  expect(stored()).toEqual(['token-9', '', '']);
  await routeByUserStatus(services, { kind: 'oneTap', reply: reply(UnsetPassword) });
  expect(stored()).toEqual(['token-9', '13900000009', '']);
  const status = create(InitReplySchema, { status: UnsetRequiredProfile });
  await routeByUserStatus(services, { kind: 'initPassword', reply: status, password: 'own' });
  expect(stored()).toEqual(['token-9', '13900000009', 'own']);
  await routeByUserStatus(services, { kind: 'sms', ...typed, reply: reply(NormalUser) });
  expect(stored()).toEqual(['token-9', typed.phone, '']);
});

it.each<[string, Record<string, unknown>, UserStatus | undefined, page: string, calls: string[]]>([
  ['nobody logged in', { password: 'p', ...typed }, undefined, login, []],
  ['a complete account', { token: 't', user_status: 4 }, undefined, '/', ['GetProfile']],
  [
    'closed before the password',
    { token: 't2', user_status: 2 },
    undefined,
    '/login_init_password',
    ['GetProfile'],
  ],
  [
    'closed half way through the profile',
    { token: 't', user_status: 3, password: 'p', ...typed },
    UnsetRequiredProfile,
    '/login_init_profile',
    ['LoginByPwd'],
  ],
  [
    'the same after a login without a password',
    { token: 't', user_status: 3, ...typed },
    undefined,
    login,
    [],
  ],
  [
    'banned since',
    { token: 't', user_status: 3, password: 'p', ...typed },
    FrozenUser,
    login,
    ['LoginByPwd'],
  ],
  ['no answer', { token: 't', user_status: 3, password: 'p', ...typed }, undefined, login, ['LoginByPwd']],
])('starts after %s', async (_, preferences, status, page, calls) => {
  const phone = await startTestAccount({
    preferences,
    login: {
      loginByPwd(request) {
        expect(request).toMatchObject({ phone: typed.phone, areaCode: '86', password: 'p' });
        if (status === undefined) throw new Error('refused');
        return reply(status);
      },
    },
  });
  await routeAfterStart(phone.services);
  expect(phone.page[0]).toBe(page);
  expect(phone.calls.filter((call) => !call.startsWith('crash'))).toEqual(calls);
  // The silent login only asks: the session goes on as it was.
  expect(phone.services.currentUser.token).toBe(preferences.token ?? '');
});

it.each<[string, UserStatus, page: string]>([
  ['the password', UnsetRequiredProfile, '/login_init_profile'],
  ['the profile', NormalUser, '/'],
])('goes on behind %s that another phone has set since', async (_, status, page) => {
  const phone = await startTestAccount({
    preferences: { token: `t-${status}`, user_status: UnsetPassword },
    user: { getProfile: () => ({ userId: 9, imUid: 'quon-9', status }) },
  });
  await routeAfterStart(phone.services);
  expect(phone.page[0]).toBe(page);
});

it('lets in whom the phone knows while the server is silent, and nobody else', async () => {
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
