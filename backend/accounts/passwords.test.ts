/*
 * Checks password changes and the limits on repeated attempts, through the client calls of the
 * user, login and SMS services. The first group gives a user two sessions and looks at which of
 * them survive an update. The second registers an account on one device, then makes attempts under
 * that device's x-guid value or a stranger's to see who gets blocked.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Sms } from '@/api/schema/gen/third/v1/third_pb';
import { Login, User } from '@/api/schema/gen/user/v1/user_pb';
import { MINUTE } from '../clock';
import { errorWith, phone, repeat, TestLogins, wrongCodeFor } from './testLogins';

let server: TestLogins;
beforeEach(async () => {
  server = await TestLogins.start();
});
afterEach(() => server.end());

describe('a password change', () => {
  let userId: number;
  let token: string;
  let otherDevice: string;
  let oldPwd: string;
  let newPwd: string;
  beforeEach(async () => {
    // Without a password, the user gets one from initPwd below with no check of a current one.
    const user = server.createUser({ password: '' });
    userId = user.id;
    token = user.token;
    otherDevice = server.backend.sessions.start(user.id);
    oldPwd = await server.encryptPassword('old password');
    newPwd = await server.encryptPassword('new password');
    await server.client(User, token).initPwd({ password: oldPwd });
  });

  const isLoggedIn = (session: string) => server.backend.sessions.userOf(session) !== undefined;

  test('logs out the user’s other devices', async () => {
    await server.client(User, token).updatePassword({ oldPwd, newPwd });
    expect(isLoggedIn(token)).toBe(true);
    expect(isLoggedIn(otherDevice)).toBe(false);
  });

  test('logs out no device if the new password equals the old one', async () => {
    // To check a password, the app sends it as both the old and the new one.
    const samePwd = await server.encryptPassword('old password');
    // The server compares decrypted passwords, so equal ones count as unchanged even if their
    // ciphertexts differ.
    await server.client(User, token).updatePassword({ oldPwd, newPwd: samePwd });
    expect(isLoggedIn(otherDevice)).toBe(true);
  });

  test('logs out no device that has logged in since, if the app retries the request', async () => {
    const { updatePassword } = server.client(User, token);
    await updatePassword({ oldPwd, newPwd });
    const laterDevice = server.backend.sessions.start(userId);
    // By now oldPwd is outdated, but updatePassword also accepts a request whose newPwd is the
    // current password. It then returns before endAll, which would end the session of laterDevice.
    await expect(updatePassword({ oldPwd, newPwd })).resolves.toBeDefined();
    expect(isLoggedIn(laterDevice)).toBe(true);
  });

  test('fails if the old password is wrong', async () => {
    const wrongPwd = await server.encryptPassword('a guess');
    // Fails because neither oldPwd nor newPwd matches the current password; one match would be
    // enough.
    await expect(server.client(User, token).updatePassword({ oldPwd: wrongPwd, newPwd })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });

  test('is blocked after ten wrong passwords', async () => {
    const guess = await server.encryptPassword('a guess');
    // Both values are checked within a single attempt, so ten calls use up exactly the ten of
    // MAX_ATTEMPTS, and the eleventh is refused with a different code.
    const tryGuess = () => server.client(User, token).updatePassword({ oldPwd: guess, newPwd: guess });
    await repeat(10, () => expect(tryGuess()).rejects.toEqual(errorWith(Code.InvalidArgument)));
    await expect(tryGuess()).rejects.toEqual(errorWith(Code.ResourceExhausted));
  });
});

describe('after too many login attempts', () => {
  const ownersPhone = 'owners-device-id';
  const strangersPhone = 'strangers-device-id';
  let password: string;
  let wrongPassword: string;

  const loginOn = (deviceId: string) => server.client(Login, '', { 'x-guid': deviceId });

  beforeEach(async () => {
    // The server trusts a device on which the owner has logged in.
    const code = await server.requestSmsCode(phone);
    // Creates the account and passes the owner's device to trustDevice. The stranger's device gets
    // no such login here.
    const { token } = await loginOn(ownersPhone).loginBySms({ phone, code });
    password = await server.encryptPassword('correct horse');
    wrongPassword = await server.encryptPassword('a guess');
    // Needed for the tests below, since loginByPwd rejects an account that has no password.
    await server.client(User, token).initPwd({ password });
  });

  const guessPasswords = (deviceId: string) =>
    repeat(10, () =>
      expect(loginOn(deviceId).loginByPwd({ phone, password: wrongPassword })).rejects.toEqual(
        errorWith(Code.InvalidArgument),
      ),
    );

  test('logging in with a password is blocked on unknown phones, but not on the owner’s phone', async () => {
    // Ten attempts use up the source limit of 10 in loginService, while the limits of 50 per
    // account and 100 per address are still far off.
    await guessPasswords(strangersPhone);
    // The password is right this time, so the refusal comes from the limit and not from the
    // password check.
    await expect(loginOn(strangersPhone).loginByPwd({ phone, password })).rejects.toEqual(
      errorWith(Code.ResourceExhausted),
    );
    await expect(loginOn(ownersPhone).loginByPwd({ phone, password })).resolves.toBeDefined();
  });

  test('logging in is blocked on the account owner’s phone if the attempts came from that phone', async () => {
    await guessPasswords(ownersPhone);
    await expect(loginOn(ownersPhone).loginByPwd({ phone, password })).rejects.toEqual(
      errorWith(Code.ResourceExhausted),
    );
  });

  test('logging in is possible again after ten minutes', async () => {
    await guessPasswords(strangersPhone);
    // One minute more than the ten, so that the test doesn't depend on the exact moment at which
    // the block ends.
    server.clockOffset += 11 * MINUTE;
    await expect(loginOn(strangersPhone).loginByPwd({ phone, password })).resolves.toBeDefined();
  });

  test('further attempts are blocked, even if all are sent at the same time', async () => {
    const login = loginOn(strangersPhone);
    // All twelve start before the first answer arrives. Attempts must therefore be counted before
    // the slow password check: if they were counted after it, all twelve could slip under the
    // limit. Expected are 10 wrong passwords and 2 refusals.
    const guesses = Array.from({ length: 12 }, () => login.loginByPwd({ phone, password: wrongPassword }));
    const results = await Promise.allSettled(guesses);
    // A login that succeeded would become false here and be missing from both counts below.
    const codes = results.map((result) => result.status === 'rejected' && result.reason.code);
    expect(codes.filter((code) => code === Code.InvalidArgument)).toHaveLength(10);
    expect(codes.filter((code) => code === Code.ResourceExhausted)).toHaveLength(2);
  });

  test('logging in with an SMS code is blocked on unknown phones, but not on the owner’s phone', async () => {
    const code = await server.requestSmsCode(phone);
    // Five wrong codes are enough, half as many as with passwords, because smsCodes.accept checks
    // them and not the limiter in loginService.
    await repeat(5, () =>
      expect(loginOn(strangersPhone).loginBySms({ phone, code: wrongCodeFor(code) })).rejects.toEqual(
        errorWith(Code.InvalidArgument),
      ),
    );
    await expect(loginOn(strangersPhone).loginBySms({ phone, code })).rejects.toEqual(
      errorWith(Code.ResourceExhausted),
    );
    // The same code must still work, so neither the wrong guesses nor the refused login may use it
    // up.
    await expect(loginOn(ownersPhone).loginBySms({ phone, code })).resolves.toBeDefined();
  });

  test('requesting an SMS code is blocked on unknown phones, but not on the owner’s phone', async () => {
    const requestOn = (deviceId: string) =>
      server.client(Sms, '', { 'x-guid': deviceId }).sendCodeByTencent({ phone });
    // These five requests all succeed: the limit counts requests for codes, not only failures, and
    // refuses the sixth.
    await repeat(5, () => requestOn(strangersPhone));
    await expect(requestOn(strangersPhone)).rejects.toEqual(errorWith(Code.ResourceExhausted));
    await expect(requestOn(ownersPhone)).resolves.toBeDefined();
  });
});
