/*
 * Changes the user's phone number in two steps. `verify` compares the typed number with the
 * profile locally and sets `isVerified`, which makes the page show the second step. There, `form`
 * collects the new number and its SMS code, and `submit` sends them to the server. After the
 * server accepts them, the stored number and the profile are updated before the page closes.
 */
import { makeAutoObservable } from 'mobx';
import { User } from '@/api/client/user';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { PhoneAndCode } from '../smsCode/PhoneAndCode';
import { smsCodePurposes } from '../smsCode/SmsCode';

/** The user must enter their current phone number before the new one. */
export class ChangePhoneController implements PageController {
  /** The user's current phone number, as they have typed it. */
  phone = '';
  /**
   * Together with `phone` and `setPhone`, this lets the page pass the controller itself to
   * `PhoneField` as its form.
   */
  invalidField?: 'phone' = undefined;
  isVerified = false;
  readonly form: PhoneAndCode;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'store' | 'device' | 'currentUser' | 'reportError'>,
    private readonly leave: (isChanged: true) => void,
  ) {
    this.form = new PhoneAndCode(services, smsCodePurposes.changePhone, 'phoneNotSupported');
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * The controller has nothing to set up itself, but `form` does, even while the first step is
   * still showing.
   */
  ready(): Disposer[] {
    return this.form.ready();
  }

  setPhone(phone: string): void {
    this.phone = phone;
    this.invalidField = undefined;
  }

  verify(): void {
    // The check for an empty input matters if the profile has an empty phone number: the two would
    // be equal, and the user would pass without typing anything.
    this.isVerified = this.phone !== '' && this.phone === this.services.currentUser.profile.phone;
    if (this.isVerified) return;
    this.invalidField = 'phone';
    showToast(t(this.phone ? 'wrongCurrentPhone' : 'phoneMissing'));
  }

  async submit(): Promise<void> {
    const { form, services } = this;
    // Reads the values once, so the number that is stored later is the one that was sent, even if
    // the user edits the field in the meantime.
    const { phone, code, sms } = form;
    if (!form.checkPhone()) return;
    // Compared before the code is checked, so the user learns that the number is unsuitable
    // without having to enter a code.
    if (phone === services.currentUser.profile.phone) {
      form.markInvalid('phone');
      return showToast(t('newPhoneIsCurrent'));
    }
    if (!form.checkCode()) return;
    await this.action.run(async () => {
      const update = sms.isCheckedByTencent ? User.updatePhoneByTencent : User.updatePhone;
      // On failure, the page stays open, and neither the store nor the profile changes.
      if (!(await update(code, phone, form.markRejected))) return;
      await services.store.setString('phone', phone);
      // Don't reload the profile from the server, because the phone may be offline by now.
      await services.currentUser.changeProfile({ phone });
      showToast(t('phoneChanged'));
      this.leave(true);
    });
  }
}
