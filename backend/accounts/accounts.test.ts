import { Code, type ConnectError } from '@connectrpc/connect';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Conversation, Message } from '@/api/schema/gen/im/v1/im_pb';
import { Sms } from '@/api/schema/gen/third/v1/third_pb';
import { ConnectChannel, Login, User, UserConnect, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { day, minute } from '../clock';
import { TestBackend } from '../testBackend';
import { imUidOf } from './users';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

/** The login code that was sent to this phone number. */
async function smsCodeFor(phone: string): Promise<string> {
  const sent = (await server.control('sms')) as { phone: string; code: string }[];
  return sent.find((sms) => sms.phone === phone)!.code;
}

async function callSdk(name: string, body: object): Promise<Record<string, string>> {
  const response = await fetch(`${server.web}/sdk/${name}`, { method: 'POST', body: JSON.stringify(body) });
  return (await response.json()) as Record<string, string>;
}

const errorWith = (code: Code) => expect.objectContaining<Partial<ConnectError>>({ code });

test('a new user registers by SMS, completes the profile, and can log in with the password after a restart', async () => {
  const phone = '13912340001';
  await server.client(Sms).sendCodeByTencent({ phone });
  const code = await smsCodeFor(phone);
  const wrong = code === '0000' ? '1111' : '0000';
  await expect(server.client(Login).loginBySms({ phone, code: wrong })).rejects.toEqual(
    errorWith(Code.InvalidArgument),
  );
  const first = await server.client(Login).loginBySmsByTencent({ phone, code });
  expect(first.status).toBe(UserStatus.UnsetPassword);

  const account = server.client(User, first.token);
  const password = await server.encryptPassword('correct horse');
  expect((await account.initPwd({ password })).status).toBe(UserStatus.UnsetRequiredProfile);
  const profile = await account.initProfile({ nickname: '小满', birthday: '1999-05-21' });
  expect(profile.status).toBe(UserStatus.NormalUser);

  await server.restart();
  expect((await server.client(User, first.token).getProfile({})).nickname).toBe('小满');
  const again = await server.client(Login).loginByPwd({ phone, password });
  expect(again).toMatchObject({ userId: first.userId, status: UserStatus.NormalUser });
  // The app checks a password by sending the same one twice. This must not log out other devices.
  const same = await server.encryptPassword('correct horse');
  await server.client(User, again.token).updatePassword({ oldPwd: password, newPwd: same });
  await expect(server.client(User, first.token).getProfile({})).resolves.toBeDefined();
});

test('users under 18 can’t complete their profile', async () => {
  const account = server.client(User, server.createUser({ profileComplete: false }).token);
  const child = { nickname: '小满', birthday: `${new Date().getFullYear() - 17}-01-01` };
  await expect(account.initProfile(child)).rejects.toEqual(errorWith(Code.InvalidArgument));
});

test.each([
  ['a system account', 'Quon 客服'],
  ['a system account, in English', 'Review Notice'],
  ['a system account, with punctuation', '审核-通知'],
  ['the product, with a Cyrillic letter', 'Quоn'],
  ['the product, in full-width letters', 'ＱＵＯＮ'],
  ['the product, with a Greek letter and dots', 'q.u.ο.n'],
  ['nobody, as it has only a direction mark', '\u202e'],
])('a nickname is rejected if it looks like %s', async (_, nickname) => {
  const account = server.client(User, server.createUser({ profileComplete: false }).token);
  await expect(account.initProfile({ nickname, birthday: '1999-05-21' })).rejects.toEqual(
    errorWith(Code.InvalidArgument),
  );
});

test('a password change can be repeated with the same new password, in case the response got lost', async () => {
  const { id, token } = server.createUser({ password: '' });
  const account = server.client(User, token);
  const [first, second, wrong] = await Promise.all(
    ['first one', 'second one', 'a guess'].map((text) => server.encryptPassword(text)),
  );
  await account.initPwd({ password: first });
  const change = () => account.updatePassword({ oldPwd: first, newPwd: second });
  await change();
  const other = server.backend.sessions.start(id);
  await expect(change()).resolves.toBeDefined();
  await expect(server.client(User, other).getProfile({})).resolves.toBeDefined();
  await expect(account.updatePassword({ oldPwd: first, newPwd: wrong })).rejects.toEqual(
    errorWith(Code.InvalidArgument),
  );
});

test('a phone number accepts no passwords for a while after ten wrong ones', async () => {
  const phone = '13912340002';
  server.backend.users.create(Date.now(), { phone });
  const password = await server.encryptPassword('a guess');
  const guess = () => server.client(Login).loginByPwd({ phone, password });
  // In parallel, so that all attempts start before the first one has failed.
  const answers = await Promise.allSettled(Array.from({ length: 12 }, guess));
  const codes = answers.map((answer) => answer.status === 'rejected' && answer.reason.code);
  expect(codes.filter((code) => code === Code.InvalidArgument)).toHaveLength(10);
  expect(codes.filter((code) => code === Code.ResourceExhausted)).toHaveLength(2);
  server.clockOffset += 11 * minute;
  await expect(guess()).rejects.toEqual(errorWith(Code.InvalidArgument));

  // The same limit applies to password changes on a phone that is logged in.
  const account = server.client(User, server.createUser().token);
  const change = () => account.updatePassword({ oldPwd: password, newPwd: password });
  for (let n = 0; n < 10; n++) await expect(change()).rejects.toEqual(errorWith(Code.InvalidArgument));
  await expect(change()).rejects.toEqual(errorWith(Code.ResourceExhausted));
});

test('guessing passwords and codes locks out the guesser, but not the account’s owner on a known device', async () => {
  const phone = '13912340007';
  const on = (guid: string) => server.client(Login, '', { 'x-guid': guid });
  const smsCode = async () => {
    await callSdk('sms', { phone });
    return smsCodeFor(phone);
  };
  const { token } = await on('known').loginBySms({ phone, code: await smsCode() });
  const password = await server.encryptPassword('correct horse');
  await server.client(User, token).initPwd({ password });

  const code = await smsCode();
  const wrong = { phone, code: code === '0000' ? '1111' : '0000' };
  const guess = await server.encryptPassword('a guess');
  for (let n = 0; n < 10; n++) {
    await expect(on('unknown').loginByPwd({ phone, password: guess })).rejects.toBeDefined();
    await expect(on('unknown').loginBySms(wrong)).rejects.toBeDefined();
  }
  await expect(on('unknown').loginByPwd({ phone, password })).rejects.toEqual(
    errorWith(Code.ResourceExhausted),
  );
  await expect(on('unknown').loginBySms({ phone, code })).rejects.toEqual(errorWith(Code.ResourceExhausted));
  await expect(on('known').loginByPwd({ phone, password })).resolves.toBeDefined();
  await expect(on('known').loginBySms({ phone, code })).resolves.toBeDefined();
  // The known device has a limit too, because it may be stolen.
  for (let n = 0; n < 10; n++)
    await expect(on('known').loginByPwd({ phone, password: guess })).rejects.toBeDefined();
  await expect(on('known').loginByPwd({ phone, password })).rejects.toEqual(
    errorWith(Code.ResourceExhausted),
  );

  const requestCode = (guid: string) =>
    server.client(Sms, '', { 'x-guid': guid }).sendCodeByTencent({ phone });
  for (let n = 0; n < 5; n++) await requestCode('unknown');
  await expect(requestCode('unknown')).rejects.toEqual(errorWith(Code.ResourceExhausted));
  await expect(requestCode('known')).resolves.toBeDefined();
});

test('the first login with WeChat or QQ needs a phone number, later ones don’t', async () => {
  for (const [channel, phone] of [
    [ConnectChannel.WECHAT, '13912340003'],
    [ConnectChannel.QQ, '13912340004'],
  ] as const) {
    const logIn = async () => {
      if (channel === ConnectChannel.QQ) {
        return server.client(Login).loginByQQ({ openId: (await callSdk('qq', { account: phone })).openid });
      }
      return server.client(Login).loginByWechat({ code: (await callSdk('wechat', { account: phone })).code });
    };
    const unlinked = await logIn();
    expect(unlinked).toMatchObject({ token: '', status: UserStatus.UnsetPhoneNumber });
    await callSdk('sms', { phone });
    const code = await smsCodeFor(phone);
    const { openId } = unlinked;
    const linked = await server.client(Login).loginAndBind({ phone, code, channel, openId });
    expect(await logIn()).toMatchObject({ userId: linked.userId, openId, status: UserStatus.UnsetPassword });

    // The same WeChat or QQ account can't be linked to another phone number, and the attempt registers nobody.
    const other = `${phone.slice(0, -1)}9`;
    await callSdk('sms', { phone: other });
    const attempt = { phone: other, code: await smsCodeFor(other), channel, openId };
    await expect(server.client(Login).loginAndBind(attempt)).rejects.toEqual(
      errorWith(Code.FailedPrecondition),
    );
    expect((await server.client(Login).checkRisk({ phone: other })).exist).toBe(false);
    expect(await logIn()).toMatchObject({ userId: linked.userId });
  }
  // Knowing somebody's open id isn't enough to log in.
  server.clockOffset += 11 * minute;
  const openId = 'qq-13912340004';
  await expect(server.client(Login).loginByQQ({ openId })).rejects.toEqual(errorWith(Code.InvalidArgument));
});

test('a user can take back a phone number and WeChat account from a second account that they never completed', async () => {
  const owner = server.createUser();
  const phone = '13912340015';
  const smsCode = async () => {
    await callSdk('sms', { phone });
    return smsCodeFor(phone);
  };
  const { openId } = await server.client(Login).loginByWechat(await callSdk('wechat', { account: 'again' }));
  const account = { phone, openId, channel: ConnectChannel.WECHAT };
  const { token } = await server.client(Login).loginAndBind({ ...account, code: await smsCode() });

  const takeBoth = async (person: typeof owner) => {
    await server.client(UserConnect, person.token).bindWechat(await callSdk('wechat', { account: 'again' }));
    await server.client(User, person.token).updatePhone({ newPhone: phone, code: await smsCode() });
  };
  await takeBoth(owner);
  expect(await server.client(Login).loginBySms({ phone, code: await smsCode() })).toMatchObject({
    userId: owner.id,
  });
  await expect(server.client(User, token).getProfile({})).rejects.toEqual(errorWith(Code.Unauthenticated));
  // An account in use keeps its phone number and WeChat account.
  await expect(takeBoth(server.createUser())).rejects.toEqual(errorWith(Code.FailedPrecondition));
});

test('one-time codes can be used again for a minute, in case the response got lost', async () => {
  const { id, token } = server.createUser();
  const phone = '13912340005';
  const smsCode = async () => {
    await callSdk('sms', { phone });
    return smsCodeFor(phone);
  };
  const code = await smsCode();
  const wechat = await callSdk('wechat', { account: 'ann' });
  const carrier = await callSdk('carrier', { phone: '13912340006' });
  const calls = [
    () => server.client(User, token).updatePhone({ newPhone: phone, code }),
    () => server.client(UserConnect, token).bindWechat(wechat),
    () => server.client(Login).loginBySec(carrier),
    () => server.client(Login).loginBySms({ phone, code }),
  ];
  for (const call of [...calls, ...calls]) await expect(call()).resolves.toBeDefined();
  expect(server.backend.users.withPhone(phone)?.id).toBe(id);
  server.clockOffset += 2 * minute;
  const [updatePhone, ...others] = calls;
  for (const call of others) await expect(call()).rejects.toEqual(errorWith(Code.InvalidArgument));
  await expect(updatePhone!()).resolves.toBeDefined();

  // The account's owner is notified of each new login method once.
  const { chats } = server.backend.messenger;
  const notices = chats.log.messagesIn(chats.roomOf(imUidOf(id), 'QUON_ADMIN'));
  expect(notices.map(({ content }) => content)).toEqual([
    expect.stringContaining('139****0005'),
    expect.stringContaining('微信'),
  ]);
});

test('a deleted notice about a new login method returns for three days, unless the method is removed', async () => {
  const { id, token } = server.createUser();
  const { messenger, newLoginMethods } = server.backend;
  const { chats } = messenger;
  const notices = () => chats.log.messagesIn(chats.roomOf(imUidOf(id), 'QUON_ADMIN'));
  await server.client(UserConnect, token).bindWechat(await callSdk('wechat', { account: 'a borrower' }));
  const channelId = 'QUON_ADMIN';
  const message = server.client(Message, token);
  const deletions = [
    () => message.delete({ channelId, messageIds: [String(notices().at(-1)!.id)] }),
    () => message.offset({ channelId, messageSeq: BigInt(notices().length) }),
    () => server.client(Conversation, token).delete({ channelId }),
  ];
  for (const [index, remove] of deletions.entries()) {
    newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(index + 1);
    await remove();
    newLoginMethods.resendNotices();
    expect(notices()).toHaveLength(index + 2);
  }
  // If the notice was only hidden on the phone, it is sent a second time.
  server.clockOffset += 2 * day;
  for (let n = 0; n < 2; n++) newLoginMethods.resendNotices();
  expect(notices()).toHaveLength(5);
  await server.client(UserConnect, token).unbind({ channel: ConnectChannel.WECHAT });
  await deletions[0]!();
  newLoginMethods.resendNotices();
  expect(notices()).toHaveLength(5);
});

test('a ban, an expired session and a logout are each reported with the error that the app expects', async () => {
  const person = server.createUser();
  const account = () => server.client(User, person.token).getProfile({});
  await server.control('ban', { userId: person.id, kind: 'account', reason: '发布广告', minutes: 5 });
  await expect(account()).rejects.toMatchObject({
    code: Code.Unknown,
    rawMessage: expect.stringContaining('禁止使用'),
  });
  server.clockOffset += 6 * minute;
  await expect(account()).resolves.toBeDefined();
  await server.control('expire', { userId: person.id });
  await expect(account()).rejects.toEqual(errorWith(Code.Unauthenticated));

  const other = server.createUser();
  const presence = () => server.backend.users.presence(other.id)!;
  await server.client(User, other.token).getProfile({});
  const last = presence();
  // A phone that was offline sends the logout later. That doesn't mean that the user is online.
  server.clockOffset += 60 * minute;
  await server.client(User, other.token).logout({});
  expect(presence()).toEqual(last);
  await expect(server.client(User, other.token).getProfile({})).rejects.toEqual(
    errorWith(Code.Unauthenticated),
  );
});

test('a deleted account is logged out, and its phone number can register again', async () => {
  const person = server.createUser({ phone: '13912340006' });
  await server.client(User, person.token).deregister({ reason: 'x' });
  await expect(server.client(User, person.token).getProfile({})).rejects.toEqual(
    errorWith(Code.Unauthenticated),
  );
  await callSdk('sms', { phone: '13912340006' });
  const code = await smsCodeFor('13912340006');
  const next = await server.client(Login).loginBySms({ phone: '13912340006', code });
  expect(next.userId).not.toBe(person.id);
});
