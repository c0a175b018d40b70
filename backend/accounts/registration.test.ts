/*
 * Checks the way from a phone number to a complete account, what stops it, and what happens to the
 * number after a deletion. The first test walks the whole path, where the status in each response
 * tells which step is still open. The profile tests start near its end, with a user whose profile
 * is incomplete.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Sms } from '@/api/schema/gen/third/v1/third_pb';
import { Login, User, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { errorWith, otherPhone, phone, TestLogins, wrongCodeFor } from './testLogins';

let server: TestLogins;
beforeEach(async () => {
  server = await TestLogins.start();
});
afterEach(() => server.end());

describe('a registration', () => {
  test('requires an SMS code, a password and a profile', async () => {
    await server.client(Sms).sendCodeByTencent({ phone });
    const login = await server
      .client(Login)
      .loginBySmsByTencent({ phone, code: await server.readSmsCode(phone) });
    // The login already returns a token although the account is unfinished, because the next steps
    // need one.
    expect(login.status).toBe(UserStatus.UnsetPassword);

    const account = server.client(User, login.token);
    const password = await server.encryptPassword('correct horse');
    expect((await account.initPwd({ password })).status).toBe(UserStatus.UnsetRequiredProfile);

    const profile = { nickname: '小满', birthday: '1999-05-21' };
    expect((await account.initProfile(profile)).status).toBe(UserStatus.NormalUser);
    expect((await account.getProfile({})).nickname).toBe('小满');
  });

  test('fails with a wrong SMS code', async () => {
    // Derived from the code that was really sent, so it is certain to differ from it.
    const code = wrongCodeFor(await server.requestSmsCode(phone));
    await expect(server.client(Login).loginBySms({ phone, code })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });

  // The first birthday gives an age of 17 on whatever day the test runs, for example 2008-01-01 in
  // 2025. The last one has a valid form, but February 2000 had 29 days.
  test.each([
    ['of a user under 18', `${new Date().getFullYear() - 17}-01-01`],
    ['in a month that doesn’t exist', '2000-13-45'],
    ['on a day that doesn’t exist', '2000-02-30'],
  ])('fails with a birthday %s', async (_, birthday) => {
    const account = server.client(User, server.createUser({ profileComplete: false }).token);
    await expect(account.initProfile({ nickname: '小满', birthday })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });

  // Case, punctuation, full-width forms and look-alike letters must not hide a reserved name. The
  // last nickname has a length of 1, so a check for an empty string alone would accept it.
  test.each([
    ['like a system account', 'Quon 客服'],
    ['like a system account in English', 'Review Notice'],
    ['like a system account with punctuation', '审核-通知'],
    ['like the app’s name with a Cyrillic letter', 'Quоn'],
    ['like the app’s name in full-width letters', 'ＱＵＯＮ'],
    ['like the app’s name with a Greek letter and dots', 'q.u.ο.n'],
    ['empty, because it has only an invisible character', '\u202e'],
  ])('fails with a nickname that looks %s', async (_, nickname) => {
    const account = server.client(User, server.createUser({ profileComplete: false }).token);
    await expect(account.initProfile({ nickname, birthday: '1999-05-21' })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });
});

test('the check before a login doesn’t reveal whether a phone number is registered', async () => {
  server.createUser({ phone });
  const login = server.client(Login);
  // Compares the whole responses, so a difference in any field would fail the test.
  expect(await login.checkRisk({ phone })).toEqual(await login.checkRisk({ phone: otherPhone }));
});

test('a phone number can be registered again after its account was deleted', async () => {
  const { id, token } = server.createUser({ phone });
  await server.client(User, token).deregister({ reason: 'x' });
  const { userId } = await server
    .client(Login)
    .loginBySms({ phone, code: await server.requestSmsCode(phone) });
  // A different id shows that the login created a new account instead of reviving the deleted one.
  expect(userId).not.toBe(id);
});
