/*
 * Checks how phone numbers, WeChat accounts and QQ accounts become attached to users, what happens
 * if one already belongs to another account, and how long one-time codes can be used. Every test
 * gets its own TestLogins server, which offers API clients and helpers for SDK calls and SMS
 * codes, while `server.backend` is used to prepare or inspect stored data. Codes must be requested
 * before the call that uses them, and expiry is simulated by moving the clock offset afterwards.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ConnectChannel, Login, User, UserConnect, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { HOUR, MINUTE } from '../clock';
import { errorWith, otherPhone, phone, TestLogins } from './testLogins';

let server: TestLogins;
beforeEach(async () => {
  server = await TestLogins.start();
});
afterEach(() => server.end());

const providers = [
  [
    'WeChat',
    {
      channel: ConnectChannel.WECHAT,
      // Gets a new code for every login, so that a second `logIn` in a test doesn't depend on a
      // used code being accepted again.
      async logIn(account: string) {
        const { code } = await server.callSdk('wechat', { account });
        return server.client(Login).loginByWechat({ code });
      },
    },
  ],
  [
    'QQ',
    {
      channel: ConnectChannel.QQ,
      async logIn(account: string) {
        const { openid } = await server.callSdk('qq', { account });
        return server.client(Login).loginByQQ({ openId: openid });
      },
    },
  ],
] as const;

describe('logging in with WeChat or QQ', () => {
  // The parameter hides the imported `phone`, so that the same open id can be tried with a second
  // number.
  const logInWithPhone = async (phone: string, channel: ConnectChannel, openId: string) =>
    server.client(Login).loginAndBind({ phone, code: await server.requestSmsCode(phone), channel, openId });

  test.each(providers)('a %s user is asked for a phone number only once', async (_, { channel, logIn }) => {
    const first = await logIn('ann');
    expect(first).toMatchObject({ token: '', status: UserStatus.UnsetPhoneNumber });

    const { userId } = await logInWithPhone(phone, channel, first.openId);
    // The second login finds the account without asking for a number. Its status has moved on to
    // the password, which is the next missing step.
    expect(await logIn('ann')).toMatchObject({ userId, status: UserStatus.UnsetPassword });
  });

  test.each(providers)('a %s account can’t be linked to two phone numbers', async (_, { channel, logIn }) => {
    const { openId } = await logIn('ann');
    const { userId } = await logInWithPhone(phone, channel, openId);
    await expect(logInWithPhone(otherPhone, channel, openId)).rejects.toEqual(
      errorWith(Code.FailedPrecondition),
    );
    // The refusal must come before an account is created for the second number, although its SMS
    // code was right.
    expect(server.backend.users.withPhone(otherPhone)).toBeUndefined();
    expect(await logIn('ann')).toMatchObject({ userId });
  });
});

test('knowing a user’s QQ open id isn’t enough to log in', async () => {
  server.createUser({ qq: 'qq-ann' });
  await expect(server.client(Login).loginByQQ({ openId: 'qq-ann' })).rejects.toEqual(
    errorWith(Code.InvalidArgument),
  );
});

describe('linking a phone number or WeChat account that belongs to another account', () => {
  const linkPhone = async (token: string) =>
    server.client(User, token).updatePhone({ newPhone: phone, code: await server.requestSmsCode(phone) });
  const linkWechat = async (token: string) =>
    server.client(UserConnect, token).bindWechat(await server.callSdk('wechat', { account: 'ann' }));

  test('succeeds if the other account’s registration was never finished', async () => {
    const abandoned = server.createUser({
      phone,
      wechat: 'wechat-ann',
      password: '',
      profileComplete: false,
    });
    const owner = server.createUser();
    await linkWechat(owner.token);
    await linkPhone(owner.token);
    expect(server.backend.users.get(owner.id)).toMatchObject({ phone, wechat: 'wechat-ann' });
    // The token was valid until the account was deleted. Deleting an account ends all its
    // sessions, so the old token can't open anything any more.
    await expect(server.client(User, abandoned.token).getProfile({})).rejects.toEqual(
      errorWith(Code.Unauthenticated),
    );
  });

  test('also deletes the pictures that were uploaded during the unfinished registration', async () => {
    const abandoned = server.createUser({ phone, password: '', profileComplete: false });
    const avatar = 'quon-audit-test/ui/2026-05/avatar.jpg';
    // The upload belongs to the abandoned account only through `owner`. The path contains no user
    // id, so the deletion can't find the picture by its path.
    const upload = { owner: abandoned.id, contentType: 'image/jpeg', size: 1, review: 'approved' } as const;
    server.backend.media.objects.put(avatar, upload);
    await linkPhone(server.createUser().token);
    expect(server.backend.media.objects.has(avatar)).toBe(false);
  });

  test('fails if the other account is fully registered', async () => {
    // Without other settings, `createUser` makes an account that counts as in use, unlike the
    // abandoned ones above.
    server.createUser({ phone, wechat: 'wechat-ann' });
    const { token } = server.createUser();
    await expect(linkPhone(token)).rejects.toEqual(errorWith(Code.FailedPrecondition));
    await expect(linkWechat(token)).rejects.toEqual(errorWith(Code.FailedPrecondition));
  });
});

describe('a one-time code', () => {
  test.each([
    [
      'an SMS login',
      async () => {
        const code = await server.requestSmsCode(phone);
        return () => server.client(Login).loginBySms({ phone, code });
      },
    ],
    [
      'a carrier login',
      async () => {
        const { token } = await server.callSdk('carrier', { phone });
        return () => server.client(Login).loginBySec({ token });
      },
    ],
    [
      'linking a WeChat account',
      async () => {
        const { code } = await server.callSdk('wechat', { account: 'ann' });
        const { token } = server.createUser();
        return () => server.client(UserConnect, token).bindWechat({ code });
      },
    ],
  ])(
    'for %s is still accepted for a minute after its use, so that the app can retry',
    async (_, prepareUse) => {
      const useCode = await prepareUse();
      await useCode();
      // The repeated use comes right after the first and falls within the minute. Two minutes
      // later the same code must fail, so a used code doesn't stay valid for long.
      await expect(useCode()).resolves.toBeDefined();
      server.clockOffset += 2 * MINUTE;
      await expect(useCode()).rejects.toEqual(errorWith(Code.InvalidArgument));
    },
  );

  test('for linking a phone number isn’t checked if the account already has this number', async () => {
    const { token } = server.createUser();
    const request = { newPhone: phone, code: await server.requestSmsCode(phone) };
    await server.client(User, token).updatePhone(request);
    server.clockOffset += HOUR;
    // The code has expired by now, but `updatePhone` compares the number's holder with the caller
    // first and returns without looking at the code.
    await expect(server.client(User, token).updatePhone(request)).resolves.toBeDefined();
  });
});
