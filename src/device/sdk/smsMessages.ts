import { callSimulatedServer } from './simulation';
import styles from './smsMessages.module.css';
import { build, phoneScreen, say } from './vendorScreen';

/** Suggests the verification code from a new SMS, so that the user needn't type it. */
export interface SmsMessages {
  /** Call this when a code was sent to `phone`. `onPicked` gets the code if the user taps the suggestion. */
  expect(phone: string, onPicked: (code: string) => void): Promise<void>;
  /** Call this when no code is needed any more. */
  dismiss(): void;
}

/** Fetches the SMS, because browsers can't receive any. Shows it at the bottom, where it covers no button. */
export class FetchedSmsMessages implements SmsMessages {
  private close = () => {};
  private expected?: (code: string) => void;

  async expect(phone: string, onPicked: (code: string) => void): Promise<void> {
    this.expected = onPicked;
    const { code } = await callSimulatedServer<{ code?: string }>('messages', { phone });
    if (code && this.expected === onPicked) this.show(code, onPicked);
  }

  dismiss(): void {
    this.expected = undefined;
    this.close();
  }

  private show(code: string, onPicked: (code: string) => void): void {
    this.close();
    const banner = build('button', styles.banner, [
      build('b', '', [say('信息', 'Messages')]),
      build('span', '', [
        say(`【Quon】验证码 ${code}，轻触填入。`, `[Quon] ${code} is your code. Tap to fill it in.`),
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
    phoneScreen().append(banner);
  }
}
