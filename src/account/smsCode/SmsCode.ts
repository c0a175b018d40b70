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

/**
 * The reason why the user needs a verification code. Each purpose has its own SMS template and its own check
 * of the phone number.
 */
export interface SmsCodePurpose {
  template: SmsTemplate;
  /** Asks the server whether this phone number may receive a code. */
  checkPhone(phone: string): Promise<{ ok: boolean } | undefined>;
  showRefusal(): Promise<void>;
}

const unavailable = () => showTipDialog(t('phoneUnavailable'));

export const smsCodePurposes = {
  login: {
    template: SmsTemplate.TENCENT_SMS_TEMPLATE_LOGIN,
    checkPhone: UserLogin.checkRisk,
    showRefusal: () => showTipDialog(t('riskUseOtherLogin'), { title: t('riskDetected') }),
  },
  bindPhone: {
    template: SmsTemplate.TENCENT_SMS_TEMPLATE_LOGIN,
    checkPhone: UserLogin.checkRiskByPhone,
    showRefusal: unavailable,
  },
  changePhone: {
    template: SmsTemplate.TENCENT_SMS_TEMPLATE_CHANGE_PHONE,
    checkPhone: User.checkPhone,
    showRefusal: unavailable,
  },
} satisfies Record<string, SmsCodePurpose>;

interface SentCodes {
  /**
   * The number of codes that were requested, including those that couldn't be sent. The SMS SDK sends the
   * first one, or the server if the SDK fails. The server sends all others.
   */
  requestCount: number;
  /** The phone number that received the last code. */
  lastPhone?: string;
}

/** The codes that were sent since the app started. All pages with the same purpose share them. */
const sentCodes = new WeakMap<SmsCodePurpose, SentCodes>();

export type SmsCodeServices = Pick<Services, 'device' | 'store' | 'reportError'>;

/** Sends verification codes for a page, at most one per minute. */
export class SmsCode {
  readonly countdown: SmsCodeCountdown;
  private readonly sent: SentCodes;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: SmsCodeServices,
    private readonly purpose: SmsCodePurpose,
    /** Called when the user taps the code that the phone suggests from a new SMS. */
    private readonly onCode: (code: string) => void,
  ) {
    this.countdown = new SmsCodeCountdown(services.store);
    this.sent = sentCodes.get(purpose) ?? { requestCount: 0 };
    sentCodes.set(purpose, this.sent);
    this.action = new BlockingAction(services.reportError);
  }

  ready(): Disposer[] {
    const stopCounting = this.countdown.resume();
    // Continues to wait for the SMS if the user has left the page and returned, because the last code is
    // still valid.
    if (this.countdown.secondsLeft > 0) this.expectMessage();
    return [stopCounting, () => this.services.device.smsMessages.dismiss()];
  }

  /**
   * Whether the last code must be checked with one of the API's `…ByTencent` methods. The other methods check
   * the first code of each purpose, even if the server had to send it because the SMS SDK failed.
   */
  get isCheckedByTencent(): boolean {
    const { requestCount } = this.sent;
    // The system may have closed the app while the user was reading the SMS.
    if (requestCount === 0) return this.services.store.getBool('sms_code_from_back_end');
    return requestCount > 1;
  }

  async send(phone: string): Promise<void> {
    if (this.countdown.secondsLeft > 0) return;
    await this.action.run(async () => {
      if (!(await this.isPhoneAllowed(phone))) return;
      const isFirst = this.sent.requestCount === 0;
      const isSent = await (isFirst ? this.sendBySdk(phone) : this.sendByServer(phone));
      this.sent.requestCount++;
      void this.services.store.setBool('sms_code_from_back_end', this.isCheckedByTencent);
      if (!isSent) return;
      this.sent.lastPhone = phone;
      this.countdown.start();
      this.expectMessage();
    });
  }

  private expectMessage(): void {
    const { device, reportError } = this.services;
    const { lastPhone } = this.sent;
    if (lastPhone) device.smsMessages.expect(lastPhone, this.onCode).catch(reportError);
  }

  private async isPhoneAllowed(phone: string): Promise<boolean> {
    const { checkPhone, showRefusal } = this.purpose;
    const reply = await checkPhone(phone);
    // If there is no reply, `callApi` has already shown an error.
    if (reply?.ok === false) showRefusal();
    return reply?.ok === true;
  }

  private async sendBySdk(phoneNumber: string): Promise<boolean> {
    const { smsCodes } = this.services.device;
    smsCodes.uploadPrivacyStatus({ status: true });
    const { err } = await smsCodes.getTextCode({ phoneNumber, zone: '86', tempCode: vendorKeys.smsTemplate });
    if (!err) return true;
    const isSent = await this.sendByServer(phoneNumber);
    if (!isSent) showToast(t('smsFailed') + err.message);
    return isSent;
  }

  private sendByServer(phone: string): Promise<boolean> {
    return ThirdSms.sendCodeByTencent(phone, this.purpose.template);
  }
}
