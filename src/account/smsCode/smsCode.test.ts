import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { phoneDigits } from '../phoneNumber';
import { startTestAccount } from '../testAccount';
import { PhoneAndCode } from './PhoneAndCode';
import { type SmsCodePurpose, smsCodePurposes } from './SmsCode';

beforeEach(() => vi.useFakeTimers({ shouldAdvanceTime: true }));
afterEach(() => vi.useRealTimers());

type Options = Parameters<typeof startTestAccount>[0];

const open = async (options: Options = {}, purpose: SmsCodePurpose = smsCodePurposes.login) => {
  const phone = await startTestAccount({
    login: { checkRisk: () => ({ ok: true }), checkRiskByPhone: () => ({ ok: true }) },
    sms: { sendCodeByTencent: () => ({}) },
    ...options,
  });
  const own = { ...purpose, sent: 0 };
  const openForm = () => {
    const page = openController(() => new PhoneAndCode(phone.services, own, 'invalidPhone'));
    return Object.assign(page.controller, { end: page.end });
  };
  const restart = () => {
    own.sent = 0;
  };
  return { ...phone, openForm, restart, toast: () => phone.toast };
};

it('has the SDK send the first code and the back end all others, one a minute', async () => {
  const { openForm, restart, calls } = await open();
  const form = openForm();
  form.setPhone('13900000001');
  await Promise.all([form.sendCode(), form.sendCode()]);
  await form.sendCode();
  expect(calls).toEqual(['CheckRisk', 'SMS SDK']);
  expect([form.sms.cameFromBackEnd, form.sms.countdown.left]).toEqual([false, 60]);

  vi.advanceTimersByTime(60_000);
  expect(form.sms.countdown.left).toBe(0);
  await form.sendCode();
  expect(calls.slice(2)).toEqual(['CheckRisk', 'SendCodeByTencent']);
  expect(form.sms.cameFromBackEnd).toBe(true);
  form.end();

  restart();
  const after = openForm();
  expect(after.sms.cameFromBackEnd).toBe(true);
  vi.advanceTimersByTime(60_000);
  after.setPhone('13900000001');
  await after.sendCode();
  expect([calls.at(-1), after.sms.cameFromBackEnd]).toEqual(['SMS SDK', false]);
  after.end();
});

it('goes on counting while no page is open, and offers the code again', async () => {
  const { openForm, services } = await open();
  const expectMessage = vi.spyOn(services.device.smsMessages, 'expect');
  const first = openForm();
  first.setPhone('13900000001');
  await first.sendCode();
  vi.advanceTimersByTime(18_000);
  first.end();
  vi.advanceTimersByTime(10_000);
  const second = openForm();
  expect(second.sms.countdown.left).toBe(32);
  expect(expectMessage.mock.calls.map(([phone]) => phone)).toEqual(['13900000001', '13900000001']);
  second.end();
  vi.advanceTimersByTime(40_000);
  expect(openForm().sms.countdown.left).toBe(0);
  expect(services.store.getInt('sms_code_expire_time')).toBe(0);

  await second.sendCode();
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(openForm().sms.countdown.left).toBe(0);
});

it('falls back to the back end when the SDK fails, and says so only when that fails too', async () => {
  const smsSdk = { err: { message: '没有信号' } };
  const { openForm, calls, toast } = await open({ smsSdk });
  const form = openForm();
  form.setPhone('13900000001');
  await form.sendCode();
  expect(calls).toEqual(['CheckRisk', 'SMS SDK', 'SendCodeByTencent']);
  expect([toast(), form.sms.countdown.left, form.sms.cameFromBackEnd]).toEqual([undefined, 60, false]);
  form.end();

  const broken = await open({ smsSdk, sms: {} });
  const other = broken.openForm();
  vi.advanceTimersByTime(60_000);
  other.setPhone('13900000001');
  await other.sendCode();
  expect([broken.toast(), other.sms.countdown.left]).toEqual(['短信发送失败：没有信号', 0]);
});

it.each([
  ['login', smsCodePurposes.login, '检测到风险'],
  ['bindPhone', smsCodePurposes.bindPhone, undefined],
])('sends nothing to a number that the back end turns away: %s', async (_, purpose, title) => {
  const refuse = () => ({ ok: false });
  const { openForm, calls } = await open({ login: { checkRisk: refuse, checkRiskByPhone: refuse } }, purpose);
  const form = openForm();
  form.setPhone('13900000001');
  await form.sendCode();
  expect(calls).toHaveLength(1);
  expect(navigator.top?.props.title).toBe(title);
  expect(form.sms.countdown.left).toBe(0);
});

it('says nothing about a number of which the back end could not be asked', async () => {
  const checkRisk = () => {
    throw new ConnectError('no route', Code.Unavailable);
  };
  const { openForm, calls, toast } = await open({ login: { checkRisk } });
  const form = openForm();
  form.setPhone('13900000001');
  await form.sendCode();
  expect(calls).toEqual(['CheckRisk']);
  expect(toast()).toBe('服务暂不可用，请稍后重试');
  expect(navigator.top?.kind).toBe('page');
});

it.each([
  ['+86 138 0013 8000', '13800138000', true],
  ['8613800138000', '13800138000', true],
  ['00861３８００１３８０００', '13800138000', true],
  ['138001380001', '13800138000', true],
  ['1380013800', '1380013800', false],
  ['11800138000', '11800138000', false],
  ['86138001', '86138001', false],
])('reads %s as a phone number', async (text, phone, isValid) => {
  const { openForm } = await open();
  const form = openForm();
  form.setPhone(phoneDigits(text));
  expect(form.phone).toBe(phone);
  expect(form.checkPhone()).toBe(isValid);
  expect(form.wrong).toBe(isValid ? undefined : 'phone');
  form.setPhone('1');
  expect(form.wrong).toBeUndefined();
});
