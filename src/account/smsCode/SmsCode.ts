import { ThirdSms } from '@/api/client/third';
import { User, UserLogin } from '@/api/client/user';
import { SmsTemplate } from '@/api/schema/gen/third/v1/third_pb';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { vendorKeys } from '../vendorSdks';
import { SmsCodeCountdown } from './SmsCodeCountdown';

/** What a page asks the code for. */
export interface SmsCodePurpose {
  template: SmsTemplate;
  /** Whether the back end lets this number have a code. */
  check(phone: string): Promise<{ ok: boolean } | undefined>;
  refusal(): Promise<void>;
  /** How often codes were sent since the app started: the SDK sends the first one, the back end all others. */
  sent: number;
  /** The number that got the last one. */
  sentTo?: string;
}

const unavailable = () => showTipDialog(t('phoneUnavailable'));

export const smsCodePurposes = {
  login: {
    template: SmsTemplate.TENCENT_SMS_TEMPLATE_LOGIN,
    check: UserLogin.checkRisk,
    refusal: () => showTipDialog(t('riskUseOtherLogin'), { title: t('riskDetected') }),
    sent: 0,
  },
  bindPhone: {
    template: SmsTemplate.TENCENT_SMS_TEMPLATE_LOGIN,
    check: UserLogin.checkRiskByPhone,
    refusal: unavailable,
    sent: 0,
  },
  changePhone: {
    template: SmsTemplate.TENCENT_SMS_TEMPLATE_CHANGE_PHONE,
    check: User.checkPhone,
    refusal: unavailable,
    sent: 0,
  },
} satisfies Record<string, SmsCodePurpose>;

/** Has a page's verification codes sent, one a minute. */
export class SmsCode {
  readonly countdown: SmsCodeCountdown;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'store' | 'reportError'>,
    private readonly purpose: SmsCodePurpose,
    /** The user picked the code from the message. */
    private readonly onCode: (code: string) => void,
  ) {
    this.countdown = new SmsCodeCountdown(services.store);
    this.action = new BlockingAction(services.reportError);
  }

  ready(): Disposer[] {
    const stopCounting = this.countdown.go();
    // Whoever went back and comes again still has the message.
    if (this.countdown.left > 0) this.expectMessage();
    return [stopCounting, () => this.services.device.smsMessages.dismiss()];
  }

  /** Each sender's codes have a call of their own that checks them. The app may have ended while its user read his. */
  get cameFromBackEnd(): boolean {
    const { sent } = this.purpose;
    return sent > 0 ? sent > 1 : this.services.store.getBool('sms_code_from_back_end');
  }

  async send(phone: string): Promise<void> {
    if (this.countdown.left > 0) return;
    await this.action.run(async () => {
      if (!(await this.mayHaveCode(phone))) return;
      const isSent = await (this.purpose.sent === 0 ? this.sendBySdk(phone) : this.sendByBackEnd(phone));
      this.purpose.sent++;
      void this.services.store.setBool('sms_code_from_back_end', this.cameFromBackEnd);
      if (!isSent) return;
      this.purpose.sentTo = phone;
      this.countdown.start();
      this.expectMessage();
    });
  }

  private expectMessage(): void {
    const { purpose, services } = this;
    if (!purpose.sentTo) return;
    services.device.smsMessages.expect(purpose.sentTo, this.onCode).catch(services.reportError);
  }

  private async mayHaveCode(phone: string): Promise<boolean> {
    const { check, refusal } = this.purpose;
    const reply = await check(phone);
    // Without one the question never got through, and the user was told that; it says nothing about the number.
    if (reply?.ok === false) refusal();
    return reply?.ok === true;
  }

  private async sendBySdk(phoneNumber: string): Promise<boolean> {
    const { smsCodes } = this.services.device;
    smsCodes.uploadPrivacyStatus({ status: true });
    const { err } = await smsCodes.getTextCode({ phoneNumber, zone: '86', tempCode: vendorKeys.smsTemplate });
    if (!err) return true;
    const isSent = await this.sendByBackEnd(phoneNumber);
    if (!isSent) showToast(t('smsFailed') + err.message);
    return isSent;
  }

  private sendByBackEnd(phone: string): Promise<boolean> {
    return ThirdSms.sendCodeByTencent(phone, this.purpose.template);
  }
}
