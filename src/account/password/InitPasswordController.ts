/*
 * Checks a new password and its repetition, encrypts it with the server's key and sends it, then
 * leaves the choice of the next page to `routeByUserStatus`.
 */
import { makeAutoObservable } from 'mobx';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { type LoginServices, routeByUserStatus } from '../routeByUserStatus';
import { PasswordInput } from './PasswordInput';
import { encryptPasswordRsa, forgetRsaPublicKey } from './serverKey';

export class InitPasswordController {
  readonly password = new PasswordInput();
  readonly confirmation = new PasswordInput(this.password);
  private readonly action: BlockingAction;

  constructor(private readonly services: LoginServices & Pick<Services, 'reportError'>) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async submit(): Promise<void> {
    const { services, password, confirmation } = this;
    if (!password.isLongEnough) return password.showInvalid('invalidPassword');
    if (!confirmation.isRepeated) return confirmation.showInvalid('passwordsDiffer');
    await this.action.run(async () => {
      const encrypted = await encryptPasswordRsa(services.store, password.text);
      // The key couldn't be fetched, and the API client has already shown an error.
      if (!encrypted) return;
      const reply = await User.initPwd(encrypted);
      // The server may have changed its key, so the next try has to fetch a new one instead of
      // failing again with the stored key.
      if (!reply) await forgetRsaPublicKey(services.store);
      await routeByUserStatus(services, { kind: 'initPassword', reply, password: encrypted });
    });
  }
}
