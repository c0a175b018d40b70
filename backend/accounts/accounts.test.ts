/*
 * Runs the account features end to end: registration, logins, password changes, guessing limits,
 * linking of login methods, security notices, bans and deletion. Each test starts its own
 * TestBackend and talks to it through generated API clients, through plain HTTP calls to `/sdk/`
 * endpoints that hand out codes and tokens, or directly through `server.backend` to prepare or
 * inspect stored state. Rules that depend on time are tested by moving `server.clockOffset`
 * forward, so nothing waits. A code has to be requested before it can be read or used, and the
 * setup of a group runs after the server has started.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Conversation, Message } from '@/api/schema/gen/im/v1/im_pb';
import { Sms } from '@/api/schema/gen/third/v1/third_pb';
import { ConnectChannel, Login, User, UserConnect, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { DAY, HOUR, MINUTE } from '../clock';
import { TestBackend, type TestUser } from '../testBackend';

const phone = '13912340001';
const otherPhone = '13912340002';

/**
 * Replaced before each test, so helpers must read this variable when they are called. A client
 * created while the file loads would find it undefined. The tests also reuse the same phone
 * numbers, which works only if no accounts or counters are left over from the previous test.
 */
let server: TestBackend;
beforeEach(async () => {
  server = await TestBackend.start();
});
afterEach(() => server.end());

/**
 * Compares only the error's `code`, so the wording of a message can change without breaking these
 * tests.
 */
const errorWith = (code: Code) => expect.objectContaining({ code });

/**
 * The cast isn't checked at run time and neither is the HTTP status. If an endpoint answers with
 * something unexpected, the caller gets undefined fields, and the test fails at a later step.
 */
async function callSdk(name: string, body: object): Promise<Record<string, string>> {
  const response = await fetch(`${server.web}/sdk/${name}`, { method: 'POST', body: JSON.stringify(body) });
  return (await response.json()) as Record<string, string>;
}

/** The latest code that was sent to this phone number. */
async function readSmsCode(phone: string): Promise<string> {
  const { code } = await callSdk('messages', { phone });
  return code!;
}

/**
 * Waits until the code has been sent before reading it. Without the first `await`, the read could
 * return an older code or none.
 */
async function requestSmsCode(phone: string): Promise<string> {
  await callSdk('sms', { phone });
  return readSmsCode(phone);
}

/**
 * A fixed wrong code could by chance be the right one. For the real code 4821 this returns 0000,
 * and for the real code 0000 it returns 1111.
 */
const wrongCodeFor = (code: string) => (code === '0000' ? '1111' : '0000');

/**
 * Runs the actions one after the other, so each attempt has been answered before the next one
 * starts. The first rejection ends the loop and fails the test, which is why callers wrap expected
 * errors in `expect`.
 */
async function repeat(times: number, action: () => Promise<unknown>): Promise<void> {
  for (let n = 0; n < times; n++) await action();
}

describe('a registration', () => {
  test('is completed only with an SMS code, a password and a profile', async () => {
    await server.client(Sms).sendCodeByTencent({ phone });
    const login = await server.client(Login).loginBySmsByTencent({ phone, code: await readSmsCode(phone) });
    // The status names the step that is still missing: first the password, then the profile, until
    // the user is a normal user. The token already works in between, because the remaining steps
    // need it.
    expect(login.status).toBe(UserStatus.UnsetPassword);

    const account = server.client(User, login.token);
    const password = await server.encryptPassword('correct horse');
    expect((await account.initPwd({ password })).status).toBe(UserStatus.UnsetRequiredProfile);

    const profile = { nickname: '小满', birthday: '1999-05-21' };
    expect((await account.initProfile(profile)).status).toBe(UserStatus.NormalUser);
    expect((await account.getProfile({})).nickname).toBe('小满');
  });

  test('fails with a wrong SMS code', async () => {
    // Requests a real code first, so that the login fails because the code is wrong and not
    // because none was sent.
    const code = wrongCodeFor(await requestSmsCode(phone));
    await expect(server.client(Login).loginBySms({ phone, code })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });

  test('fails for users under 18', async () => {
    const account = server.client(User, server.createUser({ profileComplete: false }).token);
    // Somebody born on 1 January has already had this year's birthday, so the age is 17 on every
    // day of the year. In 2030, for example, the birthday is 2013-01-01. A fixed date would stop
    // being under 18 at some point.
    const birthday = `${new Date().getFullYear() - 17}-01-01`;
    await expect(account.initProfile({ nickname: '小满', birthday })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });

  // Some letters here only look Latin: one row has a Cyrillic о, another a Greek ο. Retyping them
  // on a normal keyboard would turn the row into a plain spelling and lose the case it covers.
  test.each([
    ['like a system account', 'Quon 客服'],
    ['like a system account in English', 'Review Notice'],
    ['like a system account with punctuation', '审核-通知'],
    ['like the product with a Cyrillic letter', 'Quоn'],
    ['like the product in full-width letters', 'ＱＵＯＮ'],
    ['like the product with a Greek letter and dots', 'q.u.ο.n'],
    ['empty, because it has only an invisible character', '\u202e'],
  ])('fails with a nickname that looks %s', async (_, nickname) => {
    const account = server.client(User, server.createUser({ profileComplete: false }).token);
    // The birthday is one that the successful registration uses too, so only the nickname can
    // cause the error.
    await expect(account.initProfile({ nickname, birthday: '1999-05-21' })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });
});

test('users stay logged in and keep their passwords when the server restarts', async () => {
  const { id, token } = server.createUser({ phone, password: '' });
  const password = await server.encryptPassword('correct horse');
  await server.client(User, token).initPwd({ password });

  await server.restart();

  // The old token shows that the session survived the restart. The next line sends a password that
  // was encrypted before the restart, so the server must still be able to read it afterwards,
  // besides knowing the stored password.
  await expect(server.client(User, token).getProfile({})).resolves.toMatchObject({ userId: id });
  await expect(server.client(Login).loginByPwd({ phone, password })).resolves.toMatchObject({ userId: id });
});

test('checking a phone number before the login doesn’t reveal whether it has an account', async () => {
  server.createUser({ phone });
  const login = server.client(Login);
  // Compares the complete responses instead of single fields, so a field added later can't reveal
  // the difference unnoticed.
  expect(await login.checkRisk({ phone })).toEqual(await login.checkRisk({ phone: otherPhone }));
});

describe('a password change', () => {
  let userId: number;
  let token: string;
  let otherDevice: string;
  let oldPwd: string;
  let newPwd: string;
  beforeEach(async () => {
    const user = server.createUser({ password: '' });
    userId = user.id;
    token = user.token;
    // Opens a second session for the same user without a login. It exists before the first
    // password is set, and a test below expects it to be still active, so `initPwd` must not end
    // other sessions.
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

  test('doesn’t log out any device if the old and the new password are the same', async () => {
    // To check a password, the app sends it as both the old and the new one.
    const samePwd = await server.encryptPassword('old password');
    // The same password is encrypted a second time, so the test doesn't assume that equal
    // passwords arrive as equal encrypted texts.
    await server.client(User, token).updatePassword({ oldPwd, newPwd: samePwd });
    expect(isLoggedIn(otherDevice)).toBe(true);
  });

  test('doesn’t log out the other devices again if the app repeats the request', async () => {
    const { updatePassword } = server.client(User, token);
    await updatePassword({ oldPwd, newPwd });
    const laterDevice = server.backend.sessions.start(userId);
    // After the first request, `oldPwd` is no longer the user's password, yet the repeated request
    // must succeed. The device that logged in between the two requests shows whether the
    // repetition ended sessions again.
    await expect(updatePassword({ oldPwd, newPwd })).resolves.toBeDefined();
    expect(isLoggedIn(laterDevice)).toBe(true);
  });

  test('fails with a wrong old password', async () => {
    const wrongPwd = await server.encryptPassword('a guess');
    await expect(server.client(User, token).updatePassword({ oldPwd: wrongPwd, newPwd })).rejects.toEqual(
      errorWith(Code.InvalidArgument),
    );
  });

  test('is blocked after ten wrong passwords', async () => {
    const guess = await server.encryptPassword('a guess');
    const tryGuess = () => server.client(User, token).updatePassword({ oldPwd: guess, newPwd: guess });
    // The first ten guesses must fail as wrong passwords. The eleventh is just as wrong but gets a
    // different error, which shows that the limit stopped it.
    await repeat(10, () => expect(tryGuess()).rejects.toEqual(errorWith(Code.InvalidArgument)));
    await expect(tryGuess()).rejects.toEqual(errorWith(Code.ResourceExhausted));
  });
});

describe('after too many attempts with a wrong password or code', () => {
  const ownersPhone = 'owners-device-id';
  const strangersPhone = 'strangers-device-id';
  let password: string;
  let wrongPassword: string;

  // The `x-guid` header is what tells devices apart. All requests come from the same test process,
  // so without it the owner and the stranger would look alike.
  const loginOn = (deviceId: string) => server.client(Login, '', { 'x-guid': deviceId });

  beforeEach(async () => {
    // The server trusts a device on which the owner has logged in.
    const code = await requestSmsCode(phone);
    // Only the owner's device logs in here, so the stranger's device stays untrusted. This first
    // login also creates the account, which is why a password can be set right after it.
    const { token } = await loginOn(ownersPhone).loginBySms({ phone, code });
    password = await server.encryptPassword('correct horse');
    wrongPassword = await server.encryptPassword('a guess');
    await server.client(User, token).initPwd({ password });
  });

  // Expects each of the ten guesses to be answered as a wrong password, so the limit must not take
  // effect before the eleventh attempt.
  const guessPasswords = (deviceId: string) =>
    repeat(10, () =>
      expect(loginOn(deviceId).loginByPwd({ phone, password: wrongPassword })).rejects.toEqual(
        errorWith(Code.InvalidArgument),
      ),
    );

  test('a stranger can’t log in with the right password, but the owner can', async () => {
    await guessPasswords(strangersPhone);
    // Even the right password is refused, because the limits are checked before the password.
    // Otherwise a stranger could go on guessing and would notice the hit.
    await expect(loginOn(strangersPhone).loginByPwd({ phone, password })).rejects.toEqual(
      errorWith(Code.ResourceExhausted),
    );
    // A trusted device has a counter of its own, made of the account and the device. The
    // stranger's guesses went to other counters, so the owner still has all attempts left.
    await expect(loginOn(ownersPhone).loginByPwd({ phone, password })).resolves.toBeDefined();
  });

  test('the owner’s phone is blocked if the attempts came from it', async () => {
    // Being trusted gives a device a separate limit, not an unlimited number of attempts.
    await guessPasswords(ownersPhone);
    await expect(loginOn(ownersPhone).loginByPwd({ phone, password })).rejects.toEqual(
      errorWith(Code.ResourceExhausted),
    );
  });

  test('logins work again ten minutes later', async () => {
    await guessPasswords(strangersPhone);
    // Failed attempts count for ten minutes by default, so eleven minutes later the earlier ones
    // no longer matter.
    server.clockOffset += 11 * MINUTE;
    await expect(loginOn(strangersPhone).loginByPwd({ phone, password })).resolves.toBeDefined();
  });

  test('further attempts are blocked even if all were sent at the same time', async () => {
    const login = loginOn(strangersPhone);
    // All twelve requests are started before any answer is awaited. `allSettled` is needed because
    // `Promise.all` would stop at the first rejection and hide the other results.
    const guesses = Array.from({ length: 12 }, () => login.loginByPwd({ phone, password: wrongPassword }));
    const results = await Promise.allSettled(guesses);
    const codes = results.map((result) => result.status === 'rejected' && result.reason.code);
    // An attempt is counted before its password is checked, so ten of the twelve are checked and
    // two are refused. If only finished attempts counted, all twelve could pass the limit while
    // the counter was still at zero.
    expect(codes.filter((code) => code === Code.InvalidArgument)).toHaveLength(10);
    expect(codes.filter((code) => code === Code.ResourceExhausted)).toHaveLength(2);
  });

  test('a stranger can’t log in with the right SMS code, but the owner can', async () => {
    const code = await requestSmsCode(phone);
    // Codes allow five wrong attempts, half as many as passwords.
    await repeat(5, () =>
      expect(loginOn(strangersPhone).loginBySms({ phone, code: wrongCodeFor(code) })).rejects.toEqual(
        errorWith(Code.InvalidArgument),
      ),
    );
    await expect(loginOn(strangersPhone).loginBySms({ phone, code })).rejects.toEqual(
      errorWith(Code.ResourceExhausted),
    );
    // Uses the very code with which the stranger was just refused. The refusal must therefore not
    // use up the code.
    await expect(loginOn(ownersPhone).loginBySms({ phone, code })).resolves.toBeDefined();
  });

  test('a stranger can’t request more SMS codes, but the owner can', async () => {
    const requestOn = (deviceId: string) =>
      server.client(Sms, '', { 'x-guid': deviceId }).sendCodeByTencent({ phone });
    // All five requests have to succeed, since `repeat` passes on any rejection. The sixth is the
    // first to be refused, and the owner's device isn't affected by it.
    await repeat(5, () => requestOn(strangersPhone));
    await expect(requestOn(strangersPhone)).rejects.toEqual(errorWith(Code.ResourceExhausted));
    await expect(requestOn(ownersPhone)).resolves.toBeDefined();
  });
});

/**
 * WeChat logs in with a one-time code and QQ with an open id. `logIn` hides this difference so
 * that the same tests run for both. `as const` keeps each row a pair of name and settings, which
 * gives the test's parameters their types.
 */
const providers = [
  [
    'WeChat',
    {
      channel: ConnectChannel.WECHAT,
      async logIn(account: string) {
        const { code } = await callSdk('wechat', { account });
        return server.client(Login).loginByWechat({ code });
      },
    },
  ],
  [
    'QQ',
    {
      channel: ConnectChannel.QQ,
      async logIn(account: string) {
        // This call does more than look up the open id: the server rejects an open id that it
        // hasn't seen in a QQ login, as a test below shows.
        const { openid } = await callSdk('qq', { account });
        return server.client(Login).loginByQQ({ openId: openid });
      },
    },
  ],
] as const;

describe('a login with WeChat or QQ', () => {
  const linkPhone = async (phone: string, channel: ConnectChannel, openId: string) =>
    server.client(Login).loginAndBind({ phone, code: await requestSmsCode(phone), channel, openId });

  test.each(providers)('needs a phone number only the first time: %s', async (_, { channel, logIn }) => {
    const first = await logIn('ann');
    // No account belongs to this login yet, so there is no token. The open id in the response is
    // what connects the following phone login to it.
    expect(first).toMatchObject({ token: '', status: UserStatus.UnsetPhoneNumber });

    const { userId } = await linkPhone(phone, channel, first.openId);
    expect(await logIn('ann')).toMatchObject({ userId, status: UserStatus.UnsetPassword });
  });

  test.each(providers)('can’t be linked to a second phone number: %s', async (_, { channel, logIn }) => {
    const { openId } = await logIn('ann');
    const { userId } = await linkPhone(phone, channel, openId);
    await expect(linkPhone(otherPhone, channel, openId)).rejects.toEqual(errorWith(Code.FailedPrecondition));
    // The SMS code for the second number was right, but the refused link must not leave behind a
    // new account with that number.
    expect(server.backend.users.withPhone(otherPhone)).toBeUndefined();
    expect(await logIn('ann')).toMatchObject({ userId });
  });
});

test('knowing a user’s QQ open id isn’t enough to log in', async () => {
  // The link is written straight into the user's data, so the server has seen no QQ login for this
  // id.
  server.createUser({ qq: 'qq-ann' });
  await expect(server.client(Login).loginByQQ({ openId: 'qq-ann' })).rejects.toEqual(
    errorWith(Code.InvalidArgument),
  );
});

describe('linking another user’s phone number and WeChat account', () => {
  const linkPhone = async (token: string) =>
    server.client(User, token).updatePhone({ newPhone: phone, code: await requestSmsCode(phone) });
  // The endpoint turns the account name `ann` into the id `wechat-ann`. Users that should collide
  // with this link must be created with that id.
  const linkWechat = async (token: string) =>
    server.client(UserConnect, token).bindWechat(await callSdk('wechat', { account: 'ann' }));

  test('deletes the other account if its registration wasn’t completed', async () => {
    // An account counts as abandoned only if it has neither a password nor a complete profile.
    // Either one alone would make the links below fail.
    const abandoned = server.createUser({
      phone,
      wechat: 'wechat-ann',
      password: '',
      profileComplete: false,
    });
    const owner = server.createUser();
    // Both login methods belong to the same abandoned account, so the second link has to work
    // after the first has already deleted it.
    await linkWechat(owner.token);
    await linkPhone(owner.token);
    expect(server.backend.users.get(owner.id)).toMatchObject({ phone, wechat: 'wechat-ann' });
    await expect(server.client(User, abandoned.token).getProfile({})).rejects.toEqual(
      errorWith(Code.Unauthenticated),
    );
  });

  test('fails if the other account is in use', async () => {
    server.createUser({ phone, wechat: 'wechat-ann' });
    const { token } = server.createUser();
    await expect(linkPhone(token)).rejects.toEqual(errorWith(Code.FailedPrecondition));
    await expect(linkWechat(token)).rejects.toEqual(errorWith(Code.FailedPrecondition));
  });
});

describe('a one-time SMS code', () => {
  // Each row obtains one code and returns a function that sends it. Calling this function twice
  // therefore repeats the same request instead of using a new code.
  test.each([
    [
      'an SMS login',
      async () => {
        const code = await requestSmsCode(phone);
        return () => server.client(Login).loginBySms({ phone, code });
      },
    ],
    [
      'a carrier login',
      async () => {
        const { token } = await callSdk('carrier', { phone });
        return () => server.client(Login).loginBySec({ token });
      },
    ],
    [
      'linking a WeChat account',
      async () => {
        const { code } = await callSdk('wechat', { account: 'ann' });
        const { token } = server.createUser();
        return () => server.client(UserConnect, token).bindWechat({ code });
      },
    ],
  ])(
    'for %s is accepted again for a minute, so that the app can repeat the request',
    async (_, prepareUse) => {
      const useCode = await prepareUse();
      await useCode();
      await expect(useCode()).resolves.toBeDefined();
      server.clockOffset += 2 * MINUTE;
      await expect(useCode()).rejects.toEqual(errorWith(Code.InvalidArgument));
    },
  );

  test('may have expired when the app repeats a successful change of the phone number', async () => {
    const { token } = server.createUser();
    const request = { newPhone: phone, code: await requestSmsCode(phone) };
    await server.client(User, token).updatePhone(request);
    server.clockOffset += HOUR;
    // An hour later the code is no longer accepted. The request succeeds because `updatePhone`
    // returns before it checks the code if the number already belongs to the caller, so this order
    // must be kept.
    await expect(server.client(User, token).updatePhone(request)).resolves.toBeDefined();
  });
});

describe('the security notice about a new login method', () => {
  const channelId = systemAccounts.admin;
  let owner: TestUser;
  beforeEach(async () => {
    owner = server.createUser();
    const wechat = await callSdk('wechat', { account: 'a thief' });
    // The app repeats the request if the response got lost.
    await repeat(2, () => server.client(UserConnect, owner.token).bindWechat(wechat));
  });

  // Reads the chat anew on each call, because the tests compare its content before and after an
  // action.
  const notices = () => server.chatOf(owner.id, channelId);

  test('is sent once for each new method', () => {
    // The setup linked the account twice, so a list with exactly one entry also proves that the
    // repeated request sent nothing.
    expect(notices().map(({ content }) => content)).toEqual([expect.stringContaining('微信')]);
  });

  test('shows a new phone number without its middle digits', async () => {
    const code = await requestSmsCode(phone);
    await server.client(User, owner.token).updatePhone({ newPhone: phone, code });
    // The WeChat notice from the setup comes first, so the last message is the one about the
    // phone. Of 13912340001, the first three and the last four digits remain.
    expect(notices().at(-1)?.content).toContain('139****0001');
  });

  test.each([
    [
      'deletes it',
      () => {
        const messageIds = [String(notices()[0]!.id)];
        return server.client(Message, owner.token).delete({ channelId, messageIds });
      },
    ],
    [
      'clears the chat',
      () => server.client(Message, owner.token).offset({ channelId, messageSeq: BigInt(notices().length) }),
    ],
    ['removes the chat', () => server.client(Conversation, owner.token).delete({ channelId })],
  ])('is sent again if somebody %s', async (_, deleteNotice) => {
    // The first call must change nothing while the notice is still in the chat. After the removal,
    // the second call sends it again. The expected two include the removed notice, because
    // `chatOf` still returns it.
    server.backend.newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(1);
    await deleteNotice();
    server.backend.newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(2);
  });

  test('is sent again after two days, in case a thief has hidden it', () => {
    server.clockOffset += 2 * DAY;
    server.backend.newLoginMethods.resendNotices();
    // Calling it twice shows that the repeated notice restarts the waiting time: there are two
    // notices, not three.
    server.backend.newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(2);
  });

  test('isn’t repeated after the user has removed the login method', async () => {
    await server.client(UserConnect, owner.token).unbind({ channel: ConnectChannel.WECHAT });
    // Removing the chat would normally cause a new notice, as the test above shows. It doesn't
    // here, because the login method was removed first.
    await server.client(Conversation, owner.token).delete({ channelId });
    server.backend.newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(1);
  });
});

describe('API calls of a user are rejected', () => {
  const callAs = (token: string) => server.client(User, token).getProfile({});

  test('with the reason of a ban, until the ban ends', async () => {
    const { id, token } = server.createUser();
    const until = server.backend.now() + 5 * MINUTE;
    server.backend.bans.set(id, 'account', { reason: '发布广告', until });
    // The app recognises a ban by these words.
    const message = expect.stringMatching(/发布广告.*禁止使用/);
    // A ban is reported with the code Unknown, so the text is the only thing that sets it apart.
    // `rawMessage` is the text without the code that Connect puts in front of `message`.
    await expect(callAs(token)).rejects.toMatchObject({ code: Code.Unknown, rawMessage: message });
    server.clockOffset += 6 * MINUTE;
    await expect(callAs(token)).resolves.toBeDefined();
  });

  test('after a logout', async () => {
    const { token } = server.createUser();
    await server.client(User, token).logout({});
    await expect(callAs(token)).rejects.toEqual(errorWith(Code.Unauthenticated));
  });

  test('after the account was deleted', async () => {
    const { token } = server.createUser();
    await server.client(User, token).deregister({ reason: 'x' });
    await expect(callAs(token)).rejects.toEqual(errorWith(Code.Unauthenticated));
  });
});

test('a logout that arrives late doesn’t make the user appear online', async () => {
  const { id, token } = server.createUser();
  await server.client(User, token).getProfile({});
  // The first API call has recorded the user's presence. If the logout an hour later counted as
  // activity, the presence would differ from this copy.
  const lastPresence = server.backend.users.presence(id);
  server.clockOffset += HOUR;
  await server.client(User, token).logout({});
  expect(server.backend.users.presence(id)).toEqual(lastPresence);
});

test('a phone number can register again after its account was deleted', async () => {
  const { id, token } = server.createUser({ phone });
  await server.client(User, token).deregister({ reason: 'x' });
  const { userId } = await server.client(Login).loginBySms({ phone, code: await requestSmsCode(phone) });
  // The new account must not take over the old id, since anything that still refers to that id
  // would then point to the new user.
  expect(userId).not.toBe(id);
});
