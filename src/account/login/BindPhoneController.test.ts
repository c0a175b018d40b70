/*
 * Drives the controller without its page, against a fake login server whose `loginAndBind` each
 * test supplies. The tests fill in the form, submit it, and then look at the toast, the marked
 * field or the current page. Two of them stop at the local checks, the others reach the server.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { ConnectChannel, LoginReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { type LoginMethods, startTestLogin } from '@/test/testAccount';
import { BindPhoneController } from './BindPhoneController';

/**
 * A normal user's reply, which leads to the home page as soon as a login gets through.
 */
const loginReply = create(LoginReplySchema, { userId: 9, status: UserStatus.NormalUser, token: 'token-9' });

describe('adding a phone number to a new WeChat account', () => {
  const phoneNumber = '13900000001';

  async function openBinding(loginAndBind: LoginMethods['loginAndBind']) {
    const app = await startTestLogin({ login: { loginAndBind } });
    const binding = new BindPhoneController(app.services, ConnectChannel.WECHAT, 'open-9');
    return { app, binding };
  }

  // No code is typed here, yet the toast is about the phone number, because the number is checked
  // before the code.
  it('rejects numbers from outside mainland China', async () => {
    const { app, binding } = await openBinding(() => loginReply);
    binding.form.setPhone('10000000000');
    await binding.submit();
    expect(app.toast).toBe(t('phoneNotSupported'));
  });

  // The fake server would accept this login, so the toast can only come from the local check of
  // the three digits.
  it('rejects an incomplete SMS code', async () => {
    const { app, binding } = await openBinding(() => loginReply);
    binding.form.setPhone(phoneNumber);
    binding.form.setCode('123');
    await binding.submit();
    expect(app.toast).toBe(t('wrongCode'));
  });

  it('rejects a phone number that another account already uses', async () => {
    const { app, binding } = await openBinding(() => {
      throw new ConnectError('该手机号已绑定其他账号', Code.FailedPrecondition);
    });
    binding.form.setPhone(phoneNumber);
    binding.form.setCode('1234');
    await binding.submit();
    expect(app.toast).toBe('该手机号已绑定其他账号');
    expect(binding.form.invalidField).toBe('phone');
  });

  it('logs in with a single request, even after a double tap', async () => {
    const loginAndBind = vi.fn((_request: object) => loginReply);
    const { app, binding } = await openBinding(loginAndBind);
    binding.form.setPhone(phoneNumber);
    binding.form.setCode('1234');
    // Both calls start before the first request has been answered, which is how a double tap
    // reaches the controller.
    await Promise.all([binding.submit(), binding.submit()]);
    expect(app.page[0]).toBe('/');
    expect(loginAndBind).toHaveBeenCalledOnce();
    // The channel and open ID come from the constructor, the phone number and code from the form.
    expect(loginAndBind.mock.lastCall![0]).toMatchObject({
      phone: phoneNumber,
      areaCode: '86',
      code: '1234',
      channel: ConnectChannel.WECHAT,
      openId: 'open-9',
    });
  });
});
