/*
 * Tests what happens after a login: which page opens for the account's status, which message
 * appears, and what the phone remembers. The first table passes one login each to
 * routeByUserStatus and compares the page, its arguments and the toast. The second group begins
 * with another user's phone number and password in the store, and checks that they don't get mixed
 * up with the new user's data. The replies are built here, so no real login takes place.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it } from 'vitest';
import {
  ConnectChannel,
  InitReplySchema,
  LoginConnectReplySchema,
  LoginReplySchema,
  UserStatus,
} from '@/api/schema/gen/user/v1/user_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { type Login, routeByUserStatus } from './routeByUserStatus';

const { UnsetPhoneNumber, UnsetPassword, UnsetRequiredProfile, NormalUser, FrozenUser, ArchivedUser } =
  UserStatus;

// By default, each login has its own token, because calls of the same session are throttled.
const reply = (status: UserStatus, token: string = crypto.randomUUID()) =>
  create(LoginReplySchema, { userId: 9, status, token, phone: '13900000009' });
/**
 * A reply to a login with WeChat or QQ has no phone number. Its openId is what the page for
 * binding a number receives as identity.
 */
const connectReply = (status: UserStatus, token: string = crypto.randomUUID()) =>
  create(LoginConnectReplySchema, { userId: 9, status, token, openId: 'open-9' });

/** The phone number that the user has typed. */
const phone = '13900000001';

/**
 * One row of the table: the login that was made and what the user should see afterwards.
 */
interface LoginCase {
  login: Login;
  /**
   * The arguments of the opened page. Without them, the page must have been opened with none.
   */
  args?: object;
  /** A function, because the translations aren't loaded before the test starts. */
  toast?: () => string;
}

// The same status can lead to different messages: FrozenUser is reported as a ban for good after a
// one-tap login, but as a suspension after one with WeChat. Logins that can't continue stay on the
// page opened below.
it.each<[account: string, page: string, LoginCase]>([
  ['a complete account', '/', { login: { kind: 'oneTap', reply: reply(NormalUser) } }],
  [
    'an account without a profile',
    '/login_init_profile',
    { login: { kind: 'oneTap', reply: reply(UnsetRequiredProfile) } },
  ],
  [
    'an account without a password',
    '/login_init_password',
    { login: { kind: 'sms', phone, reply: reply(UnsetPassword) }, args: { phone } },
  ],
  [
    'a WeChat account without a phone number',
    '/login_login_bind',
    {
      login: { kind: 'wechat', reply: connectReply(UnsetPhoneNumber, '') },
      args: { channel: ConnectChannel.WECHAT, identity: 'open-9' },
    },
  ],
  [
    'a QQ account without a phone number',
    '/login_login_bind',
    {
      login: { kind: 'qq', reply: connectReply(UnsetPhoneNumber, '') },
      args: { channel: ConnectChannel.QQ, identity: 'open-9' },
    },
  ],
  [
    'an account with an unexpected status',
    '/login_login_mobile',
    {
      login: { kind: 'sms', phone, reply: reply(UnsetPhoneNumber) },
      // The message contains the name of the status, not its number.
      toast: () => t('wrongUserStatus', { x: 'UnsetPhoneNumber' }),
    },
  ],
  [
    'a banned account with a phone number',
    '/login_login_mobile',
    { login: { kind: 'oneTap', reply: reply(FrozenUser) }, toast: () => t('accountBannedForGood') },
  ],
  [
    'a banned account with WeChat',
    '/login_login_mobile',
    { login: { kind: 'wechat', reply: connectReply(FrozenUser) }, toast: () => t('accountSuspended') },
  ],
  [
    'an archived account',
    '/login_login_mobile',
    {
      login: {
        kind: 'initPassword',
        password: 'p',
        reply: create(InitReplySchema, { status: ArchivedUser }),
      },
      toast: () => t('wrongUserStatus', { x: 'ArchivedUser' }),
    },
  ],
  [
    'an account that the server rejects',
    '/login_login_mobile',
    { login: { kind: 'sms', phone, reply: undefined } },
  ],
])('after a login to %s, the page %s is open', async (_, page, expected) => {
  const { login, args = {}, toast } = expected;
  // Each case gets a new app, so no page or toast is left over from the previous one.
  const app = await startTestLogin();
  // A failed login must leave this page open, so that the user can try again.
  void openNamedRoute('/login_login_mobile');
  await routeByUserStatus(app.services, login);
  // Compares name and arguments together, so a right page with a missing phone number or identity
  // fails too.
  expect(app.page).toEqual([page, args]);
  // Without an expected toast, this checks that none was shown.
  expect(app.toast).toBe(toast?.());
});

describe('the previous user’s stored phone number and password', () => {
  // Serves as the starting point and as the expected result where nothing may change. The token is
  // empty because nobody is logged in at first.
  const previous = { token: '', phone: '13900000002', password: 'other' };

  /** Logs in on a phone that still contains the phone number and password of another account. */
  async function logIn(...logins: Login[]) {
    // Only the phone number and password are put in the store. They are what a careless login
    // would leave behind for the wrong account.
    const { services } = await startTestLogin({
      preferences: { phone: previous.phone, password: previous.password },
    });
    // One after the other, because a later step such as choosing a password builds on the session
    // of the login before it.
    for (const login of logins) await routeByUserStatus(services, login);
    const { store, currentUser } = services;
    return {
      token: currentUser.token,
      phone: store.getString('phone'),
      password: store.getString('password'),
    };
  }

  it('are kept until the next user completes their login with WeChat', async () => {
    // Without a phone number the account has no token yet, so this login isn't complete and must
    // not touch the store.
    const stored = await logIn({ kind: 'wechat', reply: connectReply(UnsetPhoneNumber, '') });
    expect(stored).toEqual(previous);
  });

  it('are deleted after a login with WeChat', async () => {
    // WeChat's reply has no phone number to store, so both fields end up empty instead of keeping
    // the other account's.
    const stored = await logIn({ kind: 'wechat', reply: connectReply(NormalUser, 'wechat-token') });
    expect(stored).toEqual({ token: 'wechat-token', phone: '', password: '' });
  });

  it('are deleted after a one-tap login, which stores only the new user’s phone number', async () => {
    // The phone number comes from the reply, which ends in 9. The old password must go even though
    // the new account has none yet.
    const stored = await logIn({ kind: 'oneTap', reply: reply(UnsetPassword, 'sim-token') });
    expect(stored).toEqual({ token: 'sim-token', phone: '13900000009', password: '' });
  });

  it('are deleted after a login by SMS, which stores only the new user’s phone number', async () => {
    // Here the number that the user typed is stored, which ends in 1. The reply contains a
    // different one, so the test can tell the two apart.
    const stored = await logIn({ kind: 'sms', phone, reply: reply(NormalUser, 'sms-token') });
    expect(stored).toEqual({ token: 'sms-token', phone, password: '' });
  });

  it('are replaced when the new user chooses a password', async () => {
    // Two steps of one sign-up: the login brings the token and phone number, and the second reply
    // has only a status.
    const stored = await logIn(
      { kind: 'oneTap', reply: reply(UnsetPassword, 'sim-token') },
      {
        kind: 'initPassword',
        reply: create(InitReplySchema, { status: UnsetRequiredProfile }),
        password: 'own',
      },
    );
    // Choosing a password adds it to the store and must leave the token and phone number of the
    // first step as they are.
    expect(stored).toEqual({ token: 'sim-token', phone: '13900000009', password: 'own' });
  });
});
