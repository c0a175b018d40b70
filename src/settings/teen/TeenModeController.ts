import { makeAutoObservable } from 'mobx';
import { PasswordInput } from '@/account/password/PasswordInput';
import { encryptPasswordRsa, forgetRsaPublicKey } from '@/account/password/serverKey';
import { User } from '@/api/client/user';
import { navigator } from '@/app/navigation/Navigator';
import { isTeenModeOn } from '@/app/navigation/teenMode';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { StoredPin } from './StoredPin';

export const PIN_LENGTH = 4;

type Step = 'explanation' | 'newPin' | 'pin' | 'accountPassword';

/**
 * Turns teen mode on and off with a PIN. Teen mode locks almost all pages. It belongs to the phone and not to
 * an account, so it stays on when another account logs in.
 */
export class TeenModeController {
  step: Step;
  pin = '';
  readonly password = new PasswordInput();
  private readonly storedPin: StoredPin;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<
      Services,
      'currentUser' | 'store' | 'reportError' | 'root' | 'notifications'
    >,
  ) {
    this.storedPin = new StoredPin(services.store);
    this.action = new BlockingAction(services.reportError);
    this.step = isTeenModeOn(services.store) ? 'pin' : 'explanation';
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

  /**
   * Lets users who have forgotten the PIN turn off teen mode with the password of the account that turned
   * teen mode on. If that account was deleted, the password of the current account is accepted.
   */
  async recoverPin(): Promise<void> {
    const owner = await this.action.run(() => this.findOwner());
    if (owner === 'currentUser' || owner === 'deleted') this.show('accountPassword');
    if (owner !== 'otherAccount') return;
    const logsOut = await showConfirmDialog({
      title: t('teenModeOtherAccount'),
      content: t('logOutWarning'),
      confirmText: t('logOut'),
    });
    if (logsOut) await this.services.currentUser.logout();
  }

  async disableByPassword(): Promise<void> {
    const { step, password, services } = this;
    if (step !== 'accountPassword') return;
    if (!password.isLongEnough) return password.markInvalid();
    await this.action.run(async () => {
      const encrypted = await encryptPasswordRsa(services.store, password.text);
      if (!encrypted) return;
      // Replace the password with itself, because the server has no method that only checks a password.
      if (await User.updatePassword(encrypted, encrypted, () => password.markInvalid()))
        await this.setTeenMode(false);
      // The server may have refused the password because it has changed its key.
      else await forgetRsaPublicKey(services.store);
    });
  }

  /**
   * Finds out which account turned teen mode on. If the request fails, shows an error and resolves to
   * undefined.
   */
  private async findOwner(): Promise<'currentUser' | 'otherAccount' | 'deleted' | undefined> {
    const { store, currentUser } = this.services;
    const owner = store.getInt('teenage_user');
    if (!owner || owner === currentUser.userId) return 'currentUser';
    let isDeleted = false;
    // Requests the share link instead of the profile, because loading the profile would count as a visit.
    const link = await User.shareUser(owner, () => {
      isDeleted = true;
    });
    if (isDeleted) return 'deleted';
    return link && 'otherAccount';
  }

  private async enable(): Promise<void> {
    const { store, currentUser, notifications } = this.services;
    // If the PIN can't be stored, teen mode would end when the app restarts. So don't turn it on.
    if (!(await this.storedPin.save(this.pin))) return showToast(t('phoneFull'));
    await store.setInt('teenage_user', currentUser.userId);
    await this.setTeenMode(true);
    // Clear the notifications, because they may show chat messages, which are locked in teen mode.
    await notifications.clear();
  }

  private async disable(): Promise<void> {
    const { pauseMinutes } = this.storedPin;
    if (pauseMinutes > 0) return showToast(t('teenModePause', { x: pauseMinutes }));
    if (await this.storedPin.verify(this.pin)) return this.setTeenMode(false);
    showToast(t('teenModeWrongPassword'));
  }

  /** Turns teen mode on or off. Returns to the first tab, because the open pages may be locked now. */
  private async setTeenMode(isOn: boolean): Promise<void> {
    await this.services.store.setBool('teenage_mode', isOn);
    this.services.root?.showTab('map');
    navigator.returnToRoot();
  }
}
