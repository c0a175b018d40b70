/*
 * Keeps a password and a phone form side by side and lets a mode flag decide which of them
 * `submit` uses. Both paths check the input first, then send one request inside the blocking
 * action, and hand the reply to the routing by user status. Switching the mode changes only the
 * flag, so typed text survives.
 */
import { makeAutoObservable } from 'mobx';
import { UserLogin } from '@/api/client/user';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { PasswordInput } from '../password/PasswordInput';
import { encryptPasswordRsa, forgetRsaPublicKey } from '../password/serverKey';
import { type LoginServices, routeByUserStatus } from '../routeByUserStatus';
import { PhoneAndCode } from '../smsCode/PhoneAndCode';
import { smsCodePurposes } from '../smsCode/SmsCode';

/** Logs in with a phone number and either a password or an SMS code. */
export class PhoneLoginController implements PageController {
  readonly form: PhoneAndCode;
  readonly password = new PasswordInput();
  private readonly action: BlockingAction;

  constructor(
    private readonly services: LoginServices & Pick<Services, 'device' | 'reportError'>,
    public usesPassword: boolean,
  ) {
    this.form = new PhoneAndCode(services, smsCodePurposes.login, 'invalidPhone');
    this.action = new BlockingAction(services.reportError);
    // Comes last, when `form` and `action` have their values. With `deep: false`, MobX tracks the
    // references and leaves the objects behind them as they are.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get submitEnabled(): boolean {
    if (!this.usesPassword) return this.form.isComplete;
    // Less strict than `submit`: any phone number that isn't empty enables the button, and a wrong
    // one is reported after the tap.
    return this.form.phone !== '' && this.password.isLongEnough;
  }

  switchMode(): void {
    this.usesPassword = !this.usesPassword;
  }

  async submit(): Promise<void> {
    // Both modes need the phone number, so it is checked before they part.
    if (!this.form.checkPhone()) return;
    await (this.usesPassword ? this.submitPassword() : this.submitCode());
  }

  ready(): Disposer[] {
    return this.form.ready();
  }

  private async submitPassword(): Promise<void> {
    const { services } = this;
    const { phone } = this.form;
    if (!this.password.isLongEnough) return this.password.showInvalid('wrongPassword');
    await this.action.run(async () => {
      // From here on, `password` is the encrypted text, which is also what the routing receives.
      // Without a result there is nothing to send, and the login ends.
      const password = await encryptPasswordRsa(services.store, this.password.text);
      if (!password) return;
      const reply = await UserLogin.loginByPassword(password, phone, () => this.password.markInvalid());
      // Without a reply, the stored key is dropped, so that the next attempt doesn't depend on it.
      // The routing below runs in this case too.
      if (!reply) await forgetRsaPublicKey(services.store);
      await routeByUserStatus(services, { kind: 'password', reply, phone, password });
    });
  }

  private async submitCode(): Promise<void> {
    const { phone, code, sms } = this.form;
    if (!this.form.checkCode()) return;
    await this.action.run(async () => {
      // Codes that Tencent checks go to a different server method, with the same arguments.
      const check = sms.isCheckedByTencent ? UserLogin.loginBySmsByTencent : UserLogin.loginBySms;
      const reply = await check(code, phone, () => this.form.markInvalid('code'));
      await routeByUserStatus(this.services, { kind: 'sms', reply, phone });
    });
  }
}
