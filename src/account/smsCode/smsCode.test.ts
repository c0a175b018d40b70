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
  const freshPurpose = { ...purpose, sentCount: 0 };
  const openForm = () => {
    const page = openController(() => new PhoneAndCode(phone.services, freshPurpose, 'invalidPhone'));
    return Object.assign(page.controller, { end: page.end });
  };
  const restart = () => {
    freshPurpose.sentCount = 0;
  };
  return { ...phone, openForm, restart, toast: () => phone.toast };
};

it('the SMS SDK sends the first code since the app started, and the server sends all others', async () => {
  const { openForm, restart, calls } = await open();
  const form = openForm();
  form.setPhone('13900000001');
  await Promise.all([form.sendCode(), form.sendCode()]);
  await form.sendCode();
  expect(calls).toEqual(['CheckRisk', 'SMS SDK']);
  expect([form.sms.isCheckedByTencent, form.sms.countdown.secondsLeft]).toEqual([false, 60]);

  vi.advanceTimersByTime(60_000);
  expect(form.sms.countdown.secondsLeft).toBe(0);
  await form.sendCode();
  expect(calls.slice(2)).toEqual(['CheckRisk', 'SendCodeByTencent']);
  expect(form.sms.isCheckedByTencent).toBe(true);
  form.end();

  restart();
  const after = openForm();
  expect(after.sms.isCheckedByTencent).toBe(true);
  vi.advanceTimersByTime(60_000);
  after.setPhone('13900000001');
  await after.sendCode();
  expect([calls.at(-1), after.sms.isCheckedByTencent]).toEqual(['SMS SDK', false]);
  after.end();
});

it('the wait for the next SMS code continues while its page is closed, and ends if the clock is set back', async () => {
  const { openForm, services } = await open();
  const expectMessage = vi.spyOn(services.device.smsMessages, 'expect');
  const first = openForm();
  first.setPhone('13900000001');
  await first.sendCode();
  vi.advanceTimersByTime(18_000);
  first.end();
  vi.advanceTimersByTime(10_000);
  const second = openForm();
  expect(second.sms.countdown.secondsLeft).toBe(32);
  expect(expectMessage.mock.calls.map(([phone]) => phone)).toEqual(['13900000001', '13900000001']);
  second.end();
  vi.advanceTimersByTime(40_000);
  expect(openForm().sms.countdown.secondsLeft).toBe(0);
  expect(services.store.getInt('sms_code_expire_time')).toBe(0);

  await second.sendCode();
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(openForm().sms.countdown.secondsLeft).toBe(0);
});

it('the server sends the SMS code if the SMS SDK fails, and a toast appears only if both fail', async () => {
  const smsSdk = { err: { message: '没有信号' } };
  const { openForm, calls, toast } = await open({ smsSdk });
  const form = openForm();
  form.setPhone('13900000001');
  await form.sendCode();
  expect(calls).toEqual(['CheckRisk', 'SMS SDK', 'SendCodeByTencent']);
  expect([toast(), form.sms.countdown.secondsLeft, form.sms.isCheckedByTencent]).toEqual([
    undefined,
    60,
    false,
  ]);
  form.end();

  const broken = await open({ smsSdk, sms: {} });
  const other = broken.openForm();
  vi.advanceTimersByTime(60_000);
  other.setPhone('13900000001');
  await other.sendCode();
  expect([broken.toast(), other.sms.countdown.secondsLeft]).toEqual(['短信发送失败：没有信号', 0]);
});

it.each([
  ['login', smsCodePurposes.login, '检测到风险'],
  ['bindPhone', smsCodePurposes.bindPhone, undefined],
])(
  'for the purpose %s, no SMS code is sent if the server rejects the phone number',
  async (_, purpose, title) => {
    const refuse = () => ({ ok: false });
    const { openForm, calls } = await open(
      { login: { checkRisk: refuse, checkRiskByPhone: refuse } },
      purpose,
    );
    const form = openForm();
    form.setPhone('13900000001');
    await form.sendCode();
    expect(calls).toHaveLength(1);
    expect(navigator.top?.props.title).toBe(title);
    expect(form.sms.countdown.secondsLeft).toBe(0);
  },
);

it('if the server is unreachable, no SMS code is sent, and the phone number is not reported as rejected', async () => {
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
])('the phone field turns "%s" into "%s" (valid: %s)', async (text, phone, isValid) => {
  const { openForm } = await open();
  const form = openForm();
  form.setPhone(phoneDigits(text));
  expect(form.phone).toBe(phone);
  expect(form.checkPhone()).toBe(isValid);
  expect(form.invalidField).toBe(isValid ? undefined : 'phone');
  form.setPhone('1');
  expect(form.invalidField).toBeUndefined();
});
