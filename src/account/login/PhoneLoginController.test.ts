/*
 * Tests both modes of the login with a phone number, without the page. The fake server rejects
 * each SMS code, so no test here gets past the login page.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it } from 'vitest';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { PhoneLoginController } from './PhoneLoginController';

describe('the login with a phone number', () => {
  const wrongCodeMessage = '验证码错误或已过期';

  // Fills in a valid phone number, so that `submit` gets as far as the password or code.
  async function openPhoneLogin({ usesPassword }: { usesPassword: boolean }) {
    const app = await startTestLogin({
      login: {
        loginBySms: () => {
          throw new ConnectError(wrongCodeMessage, Code.InvalidArgument);
        },
      },
    });
    const login = new PhoneLoginController(app.services, usesPassword);
    login.form.setPhone('13900000001');
    return { app, login };
  }

  it('rejects a password that is too short', async () => {
    const { app, login } = await openPhoneLogin({ usesPassword: true });
    login.password.setText('short');
    // The button is disabled, but `submit` is still called directly, as the keyboard's action
    // could do. It must do its own check and explain the problem.
    expect(login.submitEnabled).toBe(false);
    await login.submit();
    expect(app.toast).toBe(t('wrongPassword'));
    expect(login.password.isInvalid).toBe(true);
  });

  it('shows the server’s error message if the SMS code is wrong', async () => {
    const { app, login } = await openPhoneLogin({ usesPassword: false });
    login.form.setCode('1234');
    // Four digits are complete, so only the server can find the code wrong.
    expect(login.submitEnabled).toBe(true);
    await login.submit();
    expect(app.toast).toBe(wrongCodeMessage);
    expect(app.page[0]).toBe('/login_login_main');
  });

  it('keeps the typed password and SMS code when the user switches between them', async () => {
    const { login } = await openPhoneLogin({ usesPassword: true });
    login.password.setText('short');
    login.switchMode();
    expect(login.usesPassword).toBe(false);
    login.form.setCode('1234');
    // This login fails at the server, which must not clear either input.
    await login.submit();
    login.switchMode();
    expect(login.form).toMatchObject({ phone: '13900000001', code: '1234' });
    expect(login.password.text).toBe('short');
  });
});
