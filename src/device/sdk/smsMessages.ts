import styles from './smsMessages.module.css';
import { askStandIn } from './standIn';
import { build, phoneScreen, say } from './vendorScreen';

/** A phone shows the messages that it gets by itself. One without a SIM card has to be told of each. */
export interface SmsMessages {
  /** A code is on its way to this number. The user may pick it from the message in place of typing it. */
  expect(phone: string, onPicked: (code: string) => void): Promise<void>;
  /** Nobody asks for a code any more. */
  dismiss(): void;
}

/** Fetches what was sent to the number, and offers it as keyboards do: at the bottom, where it covers no button. */
export class FetchedSmsMessages implements SmsMessages {
  private close = () => {};
  private expected?: (code: string) => void;

  async expect(phone: string, onPicked: (code: string) => void): Promise<void> {
    this.expected = onPicked;
    const { code } = await askStandIn<{ code?: string }>('messages', { phone });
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
    // The field that waits for the code keeps the keyboard.
    banner.onmousedown = (event) => event.preventDefault();
    banner.onclick = () => {
      this.close();
      onPicked(code);
    };
    phoneScreen().append(banner);
  }
}
