import { Code, type ConnectError } from '@connectrpc/connect';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Conversation, Message } from '@/api/schema/gen/im/v1/im_pb';
import { Sms } from '@/api/schema/gen/third/v1/third_pb';
import { ConnectChannel, Login, User, UserConnect, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { day, minute } from '../clock';
import { TestBackend } from '../testBackend';
import { imUidOf } from './users';

let world: TestBackend;
beforeAll(async () => {
  world = await TestBackend.start();
});
afterAll(() => world.end());

/** The code that would have reached the phone. */
async function codeFor(phone: string): Promise<string> {
  const sent = (await world.control('sms')) as { phone: string; code: string }[];
  return sent.find((sms) => sms.phone === phone)!.code;
}

async function sdk(name: string, body: object): Promise<Record<string, string>> {
  const response = await fetch(`${world.web}/sdk/${name}`, { method: 'POST', body: JSON.stringify(body) });
  return (await response.json()) as Record<string, string>;
}

const refused = (code: Code) => expect.objectContaining<Partial<ConnectError>>({ code });

test('a new phone number registers, fills in what is missing and comes back by password after a restart', async () => {
  const phone = '13912340001';
  await world.call(Sms).sendCodeByTencent({ phone });
  const code = await codeFor(phone);
  const wrong = code === '0000' ? '1111' : '0000';
  await expect(world.call(Login).loginBySms({ phone, code: wrong })).rejects.toEqual(
    refused(Code.InvalidArgument),
  );
  const first = await world.call(Login).loginBySmsByTencent({ phone, code });
  expect(first.status).toBe(UserStatus.UnsetPassword);

  const account = world.call(User, first.token);
  const password = await world.encrypt('correct horse');
  expect((await account.initPwd({ password })).status).toBe(UserStatus.UnsetRequiredProfile);
  const child = { nickname: '小满', birthday: `${new Date().getFullYear() - 17}-01-01` };
  await expect(account.initProfile(child)).rejects.toEqual(refused(Code.InvalidArgument));
  // Written in Cyrillic, Greek and full width, and with something in between.
  for (const nickname of ['Quon 客服', 'Quоn', 'ＱＵＯＮ', 'q.u.ο.n', '审核-通知', 'Review Notice', '\u202e'])
    await expect(account.initProfile({ nickname, birthday: '1999-05-21' })).rejects.toEqual(
      refused(Code.InvalidArgument),
    );
  const profile = await account.initProfile({ nickname: '小满', birthday: '1999-05-21' });
  expect(profile.status).toBe(UserStatus.NormalUser);

  await world.restart();
  expect((await world.call(User, first.token).getProfile({})).nickname).toBe('小满');
  const again = await world.call(Login).loginByPwd({ phone, password });
  expect(again).toMatchObject({ userId: first.userId, status: UserStatus.NormalUser });
  // The phone that was signed in before stays so, also when another one only asks whether the password is right.
  const same = await world.encrypt('correct horse');
  await world.call(User, again.token).updatePassword({ oldPwd: password, newPwd: same });
  await expect(world.call(User, first.token).getProfile({})).resolves.toBeDefined();
});

test('a changed password can be changed to the same again, by whoever missed the answer', async () => {
  const { id, token } = world.person({ password: '' });
  const account = world.call(User, token);
  const [first, second, wrong] = await Promise.all(
    ['first one', 'second one', 'a guess'].map((text) => world.encrypt(text)),
  );
  await account.initPwd({ password: first });
  const change = () => account.updatePassword({ oldPwd: first, newPwd: second });
  await change();
  const other = world.backend.sessions.start(id);
  await expect(change()).resolves.toBeDefined();
  await expect(world.call(User, other).getProfile({})).resolves.toBeDefined();
  await expect(account.updatePassword({ oldPwd: first, newPwd: wrong })).rejects.toEqual(
    refused(Code.InvalidArgument),
  );
});

test('passwords can’t be guessed: a number is closed for a while after ten wrong ones', async () => {
  const phone = '13912340002';
  world.backend.users.create(Date.now(), { phone });
  const password = await world.encrypt('a guess');
  const guess = () => world.call(Login).loginByPwd({ phone, password });
  // All at once, as somebody in a hurry would.
  const answers = await Promise.allSettled(Array.from({ length: 12 }, guess));
  const codes = answers.map((answer) => answer.status === 'rejected' && answer.reason.code);
  expect(codes.filter((code) => code === Code.InvalidArgument)).toHaveLength(10);
  expect(codes.filter((code) => code === Code.ResourceExhausted)).toHaveLength(2);
  world.ahead += 11 * minute;
  await expect(guess()).rejects.toEqual(refused(Code.InvalidArgument));

  // Nor on a phone that was left lying about.
  const account = world.call(User, world.person().token);
  const change = () => account.updatePassword({ oldPwd: password, newPwd: password });
  for (let n = 0; n < 10; n++) await expect(change()).rejects.toEqual(refused(Code.InvalidArgument));
  await expect(change()).rejects.toEqual(refused(Code.ResourceExhausted));
});

test('whoever guesses at somebody’s number locks himself out, and not its owner on a phone of his', async () => {
  const phone = '13912340007';
  const on = (guid: string) => world.call(Login, '', { 'x-guid': guid });
  const smsCode = async () => {
    await sdk('sms', { phone });
    return codeFor(phone);
  };
  const { token } = await on('his').loginBySms({ phone, code: await smsCode() });
  const password = await world.encrypt('correct horse');
  await world.call(User, token).initPwd({ password });

  const code = await smsCode();
  const wrong = { phone, code: code === '0000' ? '1111' : '0000' };
  const guess = await world.encrypt('a guess');
  for (let n = 0; n < 10; n++) {
    await expect(on('another').loginByPwd({ phone, password: guess })).rejects.toBeDefined();
    await expect(on('another').loginBySms(wrong)).rejects.toBeDefined();
  }
  await expect(on('another').loginByPwd({ phone, password })).rejects.toEqual(
    refused(Code.ResourceExhausted),
  );
  await expect(on('another').loginBySms({ phone, code })).rejects.toEqual(refused(Code.ResourceExhausted));
  await expect(on('his').loginByPwd({ phone, password })).resolves.toBeDefined();
  await expect(on('his').loginBySms({ phone, code })).resolves.toBeDefined();
  // His own phone can't guess without end either: somebody may have taken it.
  for (let n = 0; n < 10; n++)
    await expect(on('his').loginByPwd({ phone, password: guess })).rejects.toBeDefined();
  await expect(on('his').loginByPwd({ phone, password })).rejects.toEqual(refused(Code.ResourceExhausted));

  const ask = (guid: string) => world.call(Sms, '', { 'x-guid': guid }).sendCodeByTencent({ phone });
  for (let n = 0; n < 5; n++) await ask('another');
  await expect(ask('another')).rejects.toEqual(refused(Code.ResourceExhausted));
  await expect(ask('his')).resolves.toBeDefined();
});

test('WeChat and QQ accounts link a phone once and then let in by themselves', async () => {
  for (const [channel, phone] of [
    [ConnectChannel.WECHAT, '13912340003'],
    [ConnectChannel.QQ, '13912340004'],
  ] as const) {
    const enter = async () => {
      if (channel === ConnectChannel.QQ) {
        return world.call(Login).loginByQQ({ openId: (await sdk('qq', { account: phone })).openid });
      }
      return world.call(Login).loginByWechat({ code: (await sdk('wechat', { account: phone })).code });
    };
    const stranger = await enter();
    expect(stranger).toMatchObject({ token: '', status: UserStatus.UnsetPhoneNumber });
    await sdk('sms', { phone });
    const code = await codeFor(phone);
    const { openId } = stranger;
    const linked = await world.call(Login).loginAndBind({ phone, code, channel, openId });
    expect(await enter()).toMatchObject({ userId: linked.userId, openId, status: UserStatus.UnsetPassword });

    // A second phone can't have the same account, and doesn't become one of ours by trying.
    const other = `${phone.slice(0, -1)}9`;
    await sdk('sms', { phone: other });
    const attempt = { phone: other, code: await codeFor(other), channel, openId };
    await expect(world.call(Login).loginAndBind(attempt)).rejects.toEqual(refused(Code.FailedPrecondition));
    expect((await world.call(Login).checkRisk({ phone: other })).exist).toBe(false);
    expect(await enter()).toMatchObject({ userId: linked.userId });
  }
  // Knowing somebody's open id is not enough.
  world.ahead += 11 * minute;
  const openId = 'qq-13912340004';
  await expect(world.call(Login).loginByQQ({ openId })).rejects.toEqual(refused(Code.InvalidArgument));
});

test('whoever has begun a second account by mistake can take its number and WeChat for his own one', async () => {
  const owner = world.person();
  const phone = '13912340015';
  const smsCode = async () => {
    await sdk('sms', { phone });
    return codeFor(phone);
  };
  const { openId } = await world.call(Login).loginByWechat(await sdk('wechat', { account: 'again' }));
  const account = { phone, openId, channel: ConnectChannel.WECHAT };
  const { token } = await world.call(Login).loginAndBind({ ...account, code: await smsCode() });

  const takeBoth = async (person: typeof owner) => {
    await world.call(UserConnect, person.token).bindWechat(await sdk('wechat', { account: 'again' }));
    await world.call(User, person.token).updatePhone({ newPhone: phone, code: await smsCode() });
  };
  await takeBoth(owner);
  expect(await world.call(Login).loginBySms({ phone, code: await smsCode() })).toMatchObject({
    userId: owner.id,
  });
  await expect(world.call(User, token).getProfile({})).rejects.toEqual(refused(Code.Unauthenticated));
  // One that is in use keeps them.
  await expect(takeBoth(world.person())).rejects.toEqual(refused(Code.FailedPrecondition));
});

test('what opens once opens again for a minute, for whoever missed the answer', async () => {
  const { id, token } = world.person();
  const phone = '13912340005';
  const smsCode = async () => {
    await sdk('sms', { phone });
    return codeFor(phone);
  };
  const code = await smsCode();
  const wechat = await sdk('wechat', { account: 'ann' });
  const carrier = await sdk('carrier', { phone: '13912340006' });
  const calls = [
    () => world.call(User, token).updatePhone({ newPhone: phone, code }),
    () => world.call(UserConnect, token).bindWechat(wechat),
    () => world.call(Login).loginBySec(carrier),
    () => world.call(Login).loginBySms({ phone, code }),
  ];
  for (const call of [...calls, ...calls]) await expect(call()).resolves.toBeDefined();
  expect(world.backend.users.withPhone(phone)?.id).toBe(id);
  world.ahead += 2 * minute;
  const [updatePhone, ...others] = calls;
  for (const call of others) await expect(call()).rejects.toEqual(refused(Code.InvalidArgument));
  await expect(updatePhone!()).resolves.toBeDefined();

  // The account's owner hears, once, of each new key to it.
  const { chats } = world.backend.messenger;
  const told = chats.log.in(chats.roomOf(imUidOf(id), 'QUON_ADMIN'));
  expect(told.map(({ content }) => content)).toEqual([
    expect.stringContaining('139****0005'),
    expect.stringContaining('微信'),
  ]);
});

test('the notice of a new key comes again for three days, unless the key is undone', async () => {
  const { id, token } = world.person();
  const { messenger, newKeys } = world.backend;
  const { chats } = messenger;
  const notices = () => chats.log.in(chats.roomOf(imUidOf(id), 'QUON_ADMIN'));
  await world.call(UserConnect, token).bindWechat(await sdk('wechat', { account: 'a borrower' }));
  const channelId = 'QUON_ADMIN';
  const message = world.call(Message, token);
  const deletions = [
    () => message.delete({ channelId, messageIds: [String(notices().at(-1)!.id)] }),
    () => message.offset({ channelId, messageSeq: BigInt(notices().length) }),
    () => world.call(Conversation, token).delete({ channelId }),
  ];
  for (const [index, remove] of deletions.entries()) {
    newKeys.tellAgain();
    expect(notices()).toHaveLength(index + 1);
    await remove();
    newKeys.tellAgain();
    expect(notices()).toHaveLength(index + 2);
  }
  // One that was only hidden on the phone comes once more.
  world.ahead += 2 * day;
  for (let n = 0; n < 2; n++) newKeys.tellAgain();
  expect(notices()).toHaveLength(5);
  await world.call(UserConnect, token).unbind({ channel: ConnectChannel.WECHAT });
  await deletions[0]!();
  newKeys.tellAgain();
  expect(notices()).toHaveLength(5);
});

test('sessions end by logout, by expiry and by a ban, and each says so in the way that clients understand', async () => {
  const person = world.person();
  const account = () => world.call(User, person.token).getProfile({});
  await world.control('ban', { userId: person.id, kind: 'account', reason: '发布广告', minutes: 5 });
  await expect(account()).rejects.toMatchObject({
    code: Code.Unknown,
    rawMessage: expect.stringContaining('禁止使用'),
  });
  world.ahead += 6 * minute;
  await expect(account()).resolves.toBeDefined();
  await world.control('expire', { userId: person.id });
  await expect(account()).rejects.toEqual(refused(Code.Unauthenticated));

  const other = world.person();
  const here = () => world.backend.users.presence(other.id)!;
  await world.call(User, other.token).getProfile({});
  const last = here();
  // His phone had no network until now, and he isn't there.
  world.ahead += 60 * minute;
  await world.call(User, other.token).logout({});
  expect(here()).toEqual(last);
  await expect(world.call(User, other.token).getProfile({})).rejects.toEqual(refused(Code.Unauthenticated));
});

test('a deleted account is gone at once and its number is free', async () => {
  const person = world.person({ phone: '13912340006' });
  await world.call(User, person.token).deregister({ reason: 'x' });
  await expect(world.call(User, person.token).getProfile({})).rejects.toEqual(refused(Code.Unauthenticated));
  await sdk('sms', { phone: '13912340006' });
  const code = await codeFor('13912340006');
  const next = await world.call(Login).loginBySms({ phone: '13912340006', code });
  expect(next.userId).not.toBe(person.id);
});
