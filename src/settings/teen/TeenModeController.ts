import { makeAutoObservable } from 'mobx';
import { PasswordInput } from '@/account/password/PasswordInput';
import { encryptPasswordRsa, forgetRsaPublicKey } from '@/account/password/serverKey';
import { User } from '@/api/client/user';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
import { showToast } from '@/ui_kit/feedback/overlay';
import { hashPin, isPin } from './pin';

export const PIN_LENGTH = 4;

/** What the page shows: what the mode does, a new PIN, the PIN that ends it, or the way out without that PIN. */
type Step = 'explanation' | 'newPin' | 'pin' | 'forgotten';

/** Turns the mode on with a PIN of its own, and off with the same. It holds for the phone, whoever logs in. */
export class TeenModeController {
  step: Step;
  pin = '';
  readonly password = new PasswordInput();
  private readonly work: ButtonWork;

  constructor(private readonly services: Pick<Services, 'store' | 'reportError' | 'root'>) {
    this.work = new ButtonWork(services.reportError);
    this.step = services.store.getBool('teenage_mode') ? 'pin' : 'explanation';
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isComplete(): boolean {
    return this.pin.length === PIN_LENGTH;
  }

  show(step: Step): void {
    this.step = step;
  }

  setPin(pin: string): void {
    this.pin = pin;
  }

  async submit(): Promise<void> {
    if (!this.isComplete) return;
    await this.work.run(() => (this.step === 'newPin' ? this.enable() : this.disable()));
  }

  /** Whoever knows the account's password may choose a new PIN. */
  async disableByPassword(): Promise<void> {
    const { password, services } = this;
    if (!password.isLongEnough) return password.markWrong();
    await this.work.run(async () => {
      const encrypted = await encryptPasswordRsa(services.store, password.text);
      if (!encrypted) return;
      // Changed to itself: that is how the server tells whether it is right.
      if (await User.updatePassword(encrypted, encrypted, () => password.markWrong())) await this.turn(false);
      else await forgetRsaPublicKey(services.store);
    });
  }

  private async enable(): Promise<void> {
    await this.services.store.setString('go_teenage_pwd', await hashPin(this.pin));
    await this.turn(true);
  }

  private async disable(): Promise<void> {
    if (await isPin(this.pin, this.services.store.getString('go_teenage_pwd'))) await this.turn(false);
    else showToast(t('teenModeWrongPassword'));
  }

  /** What was open may be closed to teenagers, or was closed: everybody begins on the first tab. */
  private async turn(isOn: boolean): Promise<void> {
    await this.services.store.setBool('teenage_mode', isOn);
    this.services.root?.showTab(0);
    navigator.closeOthers();
  }
}
