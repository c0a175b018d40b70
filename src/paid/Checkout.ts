import { makeAutoObservable, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { purchasesOf } from './Purchases';
import type { PayWay } from './paymentServices';

/** What every page with something to buy knows: how this phone can pay, and whether the terms were agreed to. */
export class Checkout {
  hasAgreed = false;
  /** Until the phone has said otherwise. */
  hasWeChat = true;
  /** Grows whenever the user has to be reminded of the terms: they shake. */
  reminders = 0;

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** What the page shows from its beginning. */
  async ready(): Promise<void> {
    const hasWeChat = await this.services.device.weChat.isWeChatInstalled();
    runInAction(() => {
      this.hasWeChat = hasWeChat;
    });
  }

  agree(hasAgreed: boolean): void {
    this.hasAgreed = hasAgreed;
  }

  remindOfTerms(): void {
    if (this.hasAgreed) return;
    showToast(t('agreeToServiceTerms'));
    this.reminders++;
  }

  async pay(way: PayWay, product: string): Promise<void> {
    this.remindOfTerms();
    if (!this.hasAgreed) return;
    try {
      await purchasesOf(this.services).buy(way, product);
    } catch (error) {
      showAndReportError(error, this.services.reportError);
    }
  }
}
