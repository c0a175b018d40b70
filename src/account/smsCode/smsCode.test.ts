import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { PhoneAndCode } from './PhoneAndCode';
import { type SmsCodePurpose, smsCodePurposes } from './SmsCode';

const PHONE_NUMBER = '13900000001';
const COOLDOWN_MS = 60_000;
const HOUR_MS = 3_600_000;

beforeEach(() => void vi.useFakeTimers({ shouldAdvanceTime: true }));
afterEach(() => void vi.useRealTimers());

type Options = Parameters<typeof startTestLogin>[0];

/** Starts an app in which no code has been sent yet. The server accepts all phone numbers by default. */
async function startApp(options: Options = {}, purpose: SmsCodePurpose = smsCodePurposes.login) {
  const app = await startTestLogin({
    login: { checkRisk: () => ({ ok: true }), checkRiskByPhone: () => ({ ok: true }) },
    sms: { sendCodeByTencent: () => ({}) },
    ...options,
  });
  // The app counts the codes of each purpose. A copy of the purpose starts at 0.
  let freshPurpose = { ...purpose };
  return {
    ...app,
    toast: () => app.toast,
    /** Opens a page with the form. `closePage` closes the page. */
    openForm() {
      const page = openController(() => new PhoneAndCode(app.services, freshPurpose, 'invalidPhone'));
      page.controller.setPhone(PHONE_NUMBER);
      return { form: page.controller, closePage: page.end };
    },
    simulateRestart() {
      freshPurpose = { ...purpose };
    },
  };
}

describe('the first SMS code after the app starts, usually sent by the SMS SDK', () => {
  it('is requested only once, even after a double tap', async () => {
    const { openForm, calls } = await startApp();
    const { form } = openForm();
    await Promise.all([form.sendCode(), form.sendCode()]);
    expect(calls).toEqual(['CheckRisk', 'SMS SDK']);
    expect(form.sms.isCheckedByTencent).toBe(false);
  });

  it('is sent by the server if the SMS SDK fails', async () => {
    const { sdk, openForm, calls, toast } = await startApp();
    sdk.smsCode = { err: { message: '没有信号' } };
    const { form } = openForm();
    await form.sendCode();
    expect(calls).toEqual(['CheckRisk', 'SMS SDK', 'SendCodeByTencent']);
    expect(toast()).toBeUndefined();
    expect(form.sms.countdown.secondsLeft).toBe(60);
    expect(form.sms.isCheckedByTencent).toBe(false);
  });

  it('can be requested again without a wait if sending fails', async () => {
    const { sdk, openForm, toast } = await startApp({ sms: {} });
    sdk.smsCode = { err: { message: '没有信号' } };
    const { form } = openForm();
    await form.sendCode();
    expect(toast()).toBe(`${t('smsFailed')}没有信号`);
    expect(form.sms.countdown.secondsLeft).toBe(0);
  });
});

describe('the second SMS code, which the server sends instead of the SMS SDK', () => {
  async function sendTwoCodes() {
    const app = await startApp();
    const page = app.openForm();
    await page.form.sendCode();
    vi.advanceTimersByTime(COOLDOWN_MS);
    await page.form.sendCode();
    return { ...app, ...page };
  }

  it('is sent and checked by the server', async () => {
    const { form, calls } = await sendTwoCodes();
    expect(calls.slice(2)).toEqual(['CheckRisk', 'SendCodeByTencent']);
    expect(form.sms.isCheckedByTencent).toBe(true);
  });

  it('is still checked by the server if the app restarts before the user enters the code', async () => {
    const { calls, closePage, simulateRestart, openForm } = await sendTwoCodes();
    closePage();
    simulateRestart();
    const { form } = openForm();
    expect(form.sms.isCheckedByTencent).toBe(true);
    vi.advanceTimersByTime(COOLDOWN_MS);
    await form.sendCode();
    expect(calls.at(-1)).toBe('SMS SDK');
    expect(form.sms.isCheckedByTencent).toBe(false);
  });
});

describe('the wait for the next SMS code', () => {
  /** Sends a code, and closes the page 18 seconds later. */
  async function sendCodeAndLeave() {
    const app = await startApp();
    const expectMessage = vi.spyOn(app.services.device.smsMessages, 'expect');
    const { form, closePage } = app.openForm();
    await form.sendCode();
    vi.advanceTimersByTime(18_000);
    closePage();
    return { ...app, expectMessage };
  }

  it('lasts a minute', async () => {
    const { openForm, calls } = await startApp();
    const { form } = openForm();
    await form.sendCode();
    expect(form.sms.countdown.secondsLeft).toBe(60);
    await form.sendCode();
    expect(calls).toEqual(['CheckRisk', 'SMS SDK']);
    vi.advanceTimersByTime(COOLDOWN_MS);
    expect(form.sms.countdown.secondsLeft).toBe(0);
  });

  it('continues while the page is closed', async () => {
    const { openForm, expectMessage } = await sendCodeAndLeave();
    vi.advanceTimersByTime(10_000);
    const { form } = openForm();
    expect(form.sms.countdown.secondsLeft).toBe(32);
    expect(expectMessage.mock.calls.map(([phone]) => phone)).toEqual([PHONE_NUMBER, PHONE_NUMBER]);
  });

  it('is over when the user reopens the page more than a minute later', async () => {
    const { openForm, services } = await sendCodeAndLeave();
    vi.advanceTimersByTime(50_000);
    expect(openForm().form.sms.countdown.secondsLeft).toBe(0);
    expect(services.store.getInt('sms_code_expire_time')).toBe(0);
  });

  it('doesn’t get longer if the user sets the phone’s clock back', async () => {
    const { openForm } = await sendCodeAndLeave();
    vi.setSystemTime(Date.now() - HOUR_MS);
    expect(openForm().form.sms.countdown.secondsLeft).toBe(0);
  });
});

it.each([
  ['a login', smsCodePurposes.login, 'riskDetected'],
  ['a new phone number', smsCodePurposes.bindPhone, undefined],
] as const)(
  'no SMS code for %s is sent if the server rejects the phone number',
  async (_, purpose, title) => {
    const refuse = () => ({ ok: false });
    const { openForm, calls } = await startApp(
      { login: { checkRisk: refuse, checkRiskByPhone: refuse } },
      purpose,
    );
    const { form } = openForm();
    await form.sendCode();
    expect(calls).toHaveLength(1);
    expect(navigator.top?.kind).toBe('dialog');
    expect(navigator.top?.props.title).toBe(title && t(title));
    expect(form.sms.countdown.secondsLeft).toBe(0);
  },
);

it('a connection error isn’t reported as an invalid phone number', async () => {
  const checkRisk = () => {
    throw new ConnectError('no route', Code.Unavailable);
  };
  const { openForm, calls, toast } = await startApp({ login: { checkRisk } });
  await openForm().form.sendCode();
  expect(calls).toEqual(['CheckRisk']);
  expect(toast()).toBe('服务暂不可用，请稍后重试');
  expect(navigator.top?.kind).toBe('page');
});

it.each(['1380013800', '11800138000', '86138001'])(
  'the phone number %s is marked as invalid until the user edits it',
  async (phone) => {
    const { form } = (await startApp()).openForm();
    form.setPhone(phone);
    expect(form.checkPhone()).toBe(false);
    expect(form.invalidField).toBe('phone');
    form.setPhone('1');
    expect(form.invalidField).toBeUndefined();
  },
);

it('a mobile phone number from mainland China is valid', async () => {
  const { form } = (await startApp()).openForm();
  form.setPhone('13800138000');
  expect(form.checkPhone()).toBe(true);
  expect(form.invalidField).toBeUndefined();
});
