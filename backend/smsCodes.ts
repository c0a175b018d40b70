import { randomInt } from 'node:crypto';
import { type Clock, minute } from './clock';

interface SentCode {
  phone: string;
  code: string;
  at: number;
  tries: number;
}

const validFor = 10 * minute;
const triesPerCode = 5;

/**
 * Login codes on their way to phones. No SMS leaves this machine: people read them on the control page.
 * Kept in memory on purpose, a restart simply asks for a new code.
 */
export class SmsCodes {
  private readonly sent = new Map<string, SentCode>();

  constructor(private readonly now: Clock) {}

  send(phone: string): void {
    const code = String(randomInt(10_000)).padStart(4, '0');
    this.sent.delete(phone);
    this.sent.set(phone, { phone, code, at: this.now(), tries: 0 });
  }

  /** Takes a code once. After five wrong ones a new code has to be sent. */
  accept(phone: string, code: string): boolean {
    const sent = this.sent.get(phone);
    if (!sent || sent.at + validFor < this.now() || sent.tries >= triesPerCode) return false;
    sent.tries += 1;
    if (sent.code !== code) return false;
    this.sent.delete(phone);
    return true;
  }

  /** What would have arrived on the phones, newest first. */
  latest(): Pick<SentCode, 'phone' | 'code' | 'at'>[] {
    return [...this.sent.values()].reverse().map(({ phone, code, at }) => ({ phone, code, at }));
  }
}
