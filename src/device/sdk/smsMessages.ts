import styles from './smsMessages.module.css';
import { askStandIn } from './standIn';
import { build, phoneScreen, say } from './vendorScreen';

/** A phone shows the messages that it gets by itself. One without a SIM card has to be told of each. */
export interface SmsMessages {
  /** A code is on its way to this number. */
  expect(phone: string): Promise<void>;
}

const SHOWN_MS = 15_000;

/** Fetches what was sent to the number, and shows it as phones do: from above, until it is tapped. */
export class FetchedSmsMessages implements SmsMessages {
  private close = () => {};

  async expect(phone: string): Promise<void> {
    const { code } = await askStandIn<{ code?: string }>('messages', { phone });
    if (code) this.show(code);
  }

  private show(code: string): void {
    this.close();
    const banner = build('button', styles.banner, [
      build('b', '', [say('信息', 'Messages')]),
      build('span', '', [
        say(`【Quon】验证码 ${code}，10 分钟内有效。`, `[Quon] ${code} is your code for 10 minutes.`),
      ]),
    ]);
    banner.dataset.testid = 'sms_banner';
    const timer = setTimeout(() => this.close(), SHOWN_MS);
    this.close = () => {
      clearTimeout(timer);
      banner.remove();
    };
    banner.onclick = this.close;
    phoneScreen().append(banner);
  }
}
