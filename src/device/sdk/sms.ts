import { callSimulatedServer } from './simulation';

interface TextCodeRequest {
  phoneNumber: string;
  /** The country's calling code without its plus sign. */
  zone: string;
  /** The id of the message's template, which is registered with the SDK's vendor. */
  tempCode: string;
}

/** The SDK that sends verification codes by SMS. */
export interface SmsCodeSdk {
  uploadPrivacyStatus(consent: { status: boolean }): Promise<void>;
  /** Never rejects. If the result has no `err`, the message was sent. */
  getTextCode(request: TextCodeRequest): Promise<{ ret?: object; err?: { message: string } }>;
}

export class SimulatedSmsCodes implements SmsCodeSdk {
  async uploadPrivacyStatus(): Promise<void> {}

  async getTextCode({ phoneNumber }: TextCodeRequest) {
    try {
      return { ret: await callSimulatedServer<object>('sms', { phone: phoneNumber }) };
    } catch (error) {
      return { err: { message: error instanceof Error ? error.message : String(error) } };
    }
  }
}
