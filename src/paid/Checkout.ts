import { makeAutoObservable, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { purchasesOf } from './Purchases';
import type { PaymentMethod } from './paymentServices';

/**
 * The state of a page that sells something: the available payment methods and the user's consent to the
 * terms.
 */
export class Checkout {
  hasAgreed = false;
  /** Assumed to be true until the phone has checked whether WeChat is installed. */
  hasWeChat = true;
  /** Each increase shakes the checkbox for the terms, to remind the user to accept them. */
  reminderCount = 0;

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    this.findWeChat().catch(this.services.reportError);
  }

  setAgreed(hasAgreed: boolean): void {
    this.hasAgreed = hasAgreed;
  }

  remindOfTerms(): void {
    showToast(t('agreeToServiceTerms'));
    this.reminderCount++;
  }

  async pay(method: PaymentMethod, product: string): Promise<void> {
    if (!this.hasAgreed) return this.remindOfTerms();
    try {
      await purchasesOf(this.services).buy(method, product);
    } catch (error) {
      showAndReportError(error, this.services.reportError);
    }
  }

  private async findWeChat(): Promise<void> {
    const hasWeChat = await this.services.device.weChat.isWeChatInstalled();
    runInAction(() => {
      this.hasWeChat = hasWeChat;
    });
  }
}
