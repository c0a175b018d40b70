import { createElement } from './createElement';
import { callSimulatedServer } from './simulation';
import styles from './smsMessages.module.css';
import { getPhoneScreen, inPhoneLanguage } from './vendorScreen';

/** Suggests the verification code from a new SMS, so that the user doesn't have to type it. */
export interface SmsMessages {
  /** Call this when a code was sent to `phone`. `onPicked` gets the code if the user taps the suggestion. */
  expect(phone: string, onPicked: (code: string) => void): Promise<void>;
  /** Call this when the code is no longer needed. */
  dismiss(): void;
}

/** Fetches the code from the simulated back end, because browsers can't receive SMS. */
export class SimulatedSmsMessages implements SmsMessages {
  private close = () => {};
  /** The callback from the latest call to `expect`. */
  private expectedBy?: (code: string) => void;

  async expect(phone: string, onPicked: (code: string) => void): Promise<void> {
    this.expectedBy = onPicked;
    const { code } = await callSimulatedServer<{ code?: string }>('messages', { phone });
    if (code && this.expectedBy === onPicked) this.show(code, onPicked);
  }

  dismiss(): void {
    this.expectedBy = undefined;
    this.close();
  }

  private show(code: string, onPicked: (code: string) => void): void {
    this.close();
    const banner = createElement('button', styles.banner, [
      createElement('b', '', [inPhoneLanguage('信息', 'Messages')]),
      createElement('span', '', [
        inPhoneLanguage(
          `【Quon】验证码 ${code}，轻触填入。`,
          `[Quon] ${code} is your code. Tap to fill it in.`,
        ),
      ]),
    ]);
    banner.dataset.testid = 'sms_banner';
    this.close = () => banner.remove();
    // Keep the focus in the text field, so that the keyboard stays open.
    banner.onmousedown = (event) => event.preventDefault();
    banner.onclick = () => {
      this.close();
      onPicked(code);
    };
    getPhoneScreen().append(banner);
  }
}
