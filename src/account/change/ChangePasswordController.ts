import { makeAutoObservable } from 'mobx';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { PasswordInput } from '../password/PasswordInput';
import { encryptPasswordRsa, forgetRsaPublicKey } from '../password/serverKey';
import { offerToUnlink } from './offerToUnlink';

/** Another password for the account, for whoever knows the present one. */
export class ChangePasswordController {
  readonly current = new PasswordInput();
  readonly fresh = new PasswordInput();
  readonly repeated = new PasswordInput(this.fresh);
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private readonly close: () => void,
  ) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isComplete(): boolean {
    return this.current.isLongEnough && this.repeated.isRepeated;
  }

  async submit(): Promise<void> {
    const { current, fresh, repeated } = this;
    if (!current.isLongEnough) return current.refuse('wrongCurrentPassword');
    if (!fresh.isLongEnough) return fresh.refuse('invalidPassword');
    if (!repeated.isRepeated) return repeated.refuse('passwordsDiffer');
    await this.action.run(() => this.send());
  }

  private async send(): Promise<void> {
    const { store } = this.services;
    const old = await encryptPasswordRsa(store, this.current.text);
    const fresh = old && (await encryptPasswordRsa(store, this.fresh.text));
    if (!fresh) return;
    if (!(await User.updatePassword(fresh, old, () => this.current.markWrong())))
      return forgetRsaPublicKey(store);
    // The next start logs in with it.
    await store.setString('password', fresh);
    showToast(t('passwordChanged'));
    this.close();
    offerToUnlink(this.services).catch(this.services.reportError);
  }
}
