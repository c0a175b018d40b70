import { makeAutoObservable } from 'mobx';
import { PasswordInput } from '@/account/password/PasswordInput';
import { encryptPasswordRsa, forgetRsaPublicKey } from '@/account/password/serverKey';
import { User } from '@/api/client/user';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { serverNow } from '@/device/serverClock';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { hashPin, isPin } from './pin';

export const PIN_LENGTH = 4;
/** All ten thousand would be tried in a day: each further wrong one brings a pause, twice as long as the last. */
const FREE_TRIES = 4;
const MINUTE = 60_000;
const LONGEST_PAUSE = 64;

/** What the page shows: what the mode does, a new PIN, the PIN that ends it, or the way out without that PIN. */
type Step = 'explanation' | 'newPin' | 'pin' | 'forgotten';

/** Turns the mode on with a PIN of its own, and off with the same. It holds for the phone, whoever logs in. */
export class TeenModeController {
  step: Step;
  pin = '';
  readonly password = new PasswordInput();
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<
      Services,
      'currentUser' | 'store' | 'reportError' | 'root' | 'notifications'
    >,
  ) {
    this.action = new BlockingAction(services.reportError);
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
    await this.action.run(() => (this.step === 'newPin' ? this.enable() : this.disable()));
  }

  /** Whoever knows the password of the account that turned it on may choose a new PIN. */
  async disableByPassword(): Promise<void> {
    const { password, services } = this;
    const owner = services.store.getInt('teenage_user');
    if (owner && owner !== services.currentUser.userId) return showToast(t('teenModeOtherAccount'));
    if (!password.isLongEnough) return password.markWrong();
    await this.action.run(async () => {
      const encrypted = await encryptPasswordRsa(services.store, password.text);
      if (!encrypted) return;
      // Changed to itself: that is how the server tells whether it is right.
      if (await User.updatePassword(encrypted, encrypted, () => password.markWrong())) await this.turn(false);
      else await forgetRsaPublicKey(services.store);
    });
  }

  private async enable(): Promise<void> {
    const { store, currentUser } = this.services;
    // A mode that ended with the app would protect nobody.
    if (!(await store.setString('go_teenage_pwd', await hashPin(this.pin)))) return showToast(t('phoneFull'));
    await store.setInt('teenage_user', currentUser.userId);
    await store.setInt('teenage_wrong_pins', 0);
    await store.remove('teenage_pause_end');
    await this.turn(true);
    // What others have written lies there to be read, too.
    await this.services.notifications.clear();
  }

  private async disable(): Promise<void> {
    const { store } = this.services;
    const pause = store.getInt('teenage_pause_end') - serverNow();
    if (pause > 0) return showToast(t('teenModePause', { x: Math.ceil(pause / MINUTE) }));
    if (await isPin(this.pin, store.getString('go_teenage_pwd'))) return this.turn(false);
    showToast(t('teenModeWrongPassword'));
    const wrong = store.getInt('teenage_wrong_pins') + 1;
    await store.setInt('teenage_wrong_pins', wrong);
    if (wrong <= FREE_TRIES) return;
    const minutes = Math.min(2 ** (wrong - FREE_TRIES - 1), LONGEST_PAUSE);
    await store.setInt('teenage_pause_end', serverNow() + minutes * MINUTE);
  }

  /** What was open may be closed to teenagers, or was closed: everybody begins on the first tab. */
  private async turn(isOn: boolean): Promise<void> {
    await this.services.store.setBool('teenage_mode', isOn);
    this.services.root?.showTab(0);
    navigator.closeOthers();
  }
}
