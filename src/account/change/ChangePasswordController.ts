/*
 * Validates the three password inputs, has the server change the password, and then updates the
 * app to match. Both passwords are encrypted before they are sent. Only after the server has
 * accepted the change is the new password stored and the page closed; the offer to unlink accounts
 * comes last. A failure at an earlier step leaves the page open and the stored password unchanged.
 */
import { makeAutoObservable } from 'mobx';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { PasswordInput } from '../password/PasswordInput';
import { encryptPasswordRsa, forgetRsaPublicKey } from '../password/serverKey';
import { offerToUnlink } from './offerToUnlink';

export class ChangePasswordController {
  readonly currentPassword = new PasswordInput();
  readonly newPassword = new PasswordInput();
  readonly repeatedPassword = new PasswordInput(this.newPassword);
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly close: () => void,
  ) {
    this.action = new BlockingAction(services.reportError);
    // `autoBind` lets the page pass `submit` on as a plain callback without losing `this`.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isComplete(): boolean {
    return this.currentPassword.isLongEnough && this.repeatedPassword.isRepeated;
  }

  async submit(): Promise<void> {
    const { currentPassword, newPassword, repeatedPassword } = this;
    // The checks follow the order of the fields and stop at the first invalid one, so the user
    // gets one message at a time. They are needed despite `isComplete`, because the keyboard can
    // submit too.
    if (!currentPassword.isLongEnough) return currentPassword.showInvalid('wrongCurrentPassword');
    if (!newPassword.isLongEnough) return newPassword.showInvalid('invalidPassword');
    if (!repeatedPassword.isRepeated) return repeatedPassword.showInvalid('passwordsDiffer');
    await this.action.run(() => this.send());
  }

  private async send(): Promise<void> {
    const { store } = this.services;
    const currentPassword = await encryptPasswordRsa(store, this.currentPassword.text);
    // If the first encryption yields nothing, the second is skipped and `newPassword` is empty as
    // well, so the single check below covers both.
    const newPassword = currentPassword && (await encryptPasswordRsa(store, this.newPassword.text));
    if (!newPassword) return;
    const onRejected = () => this.currentPassword.markInvalid();
    const isChanged = await User.updatePassword(newPassword, currentPassword, onRejected);
    // This happens after every failed update, not only when the current password was rejected.
    if (!isChanged) return forgetRsaPublicKey(store);
    // Stores the new password, because the app can log in with it automatically when it starts.
    await store.setString('password', newPassword);
    showToast(t('passwordChanged'));
    this.close();
    // Not awaited, so the action can finish while the dialog is open. An error here is reported
    // without affecting the completed password change.
    offerToUnlink(this.services).catch(this.services.reportError);
  }
}
