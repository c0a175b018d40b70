import { askStandIn } from './standIn';

interface TextCodeRequest {
  phoneNumber: string;
  /** The calling code without its plus sign. */
  zone: string;
  /** Which wording the message has, as registered with the SDK's company. */
  tempCode: string;
}

/** The SDK that has verification codes sent by SMS. */
export interface SmsCodeSdk {
  uploadPrivacyStatus(consent: { status: boolean }): Promise<void>;
  /** Always answers: without `err` the message is on its way. */
  getTextCode(request: TextCodeRequest): Promise<{ ret?: object; err?: { message: string } }>;
}

export class StandInSmsCodes implements SmsCodeSdk {
  async uploadPrivacyStatus(): Promise<void> {}

  async getTextCode({ phoneNumber }: TextCodeRequest) {
    try {
      return { ret: await askStandIn<object>('sms', { phone: phoneNumber }) };
    } catch (error) {
      return { err: { message: error instanceof Error ? error.message : String(error) } };
    }
  }
}
