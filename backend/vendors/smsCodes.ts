import { randomInt } from 'node:crypto';
import { AttemptLimiter, type AttemptSource } from '../accounts/attemptLimiter';
import { type Clock, DAY, MINUTE } from '../clock';

interface SentCode {
  phone: string;
  code: string;
  at: number;
  /** The first use of the code. `by` is the network address. */
  used?: { by: string; at: number };
}

const VALIDITY_MS = 10 * MINUTE;
/**
 * A login code can be used again within this time, because the response to the first request may have been
 * lost.
 */
export const REPEAT_PERIOD_MS = MINUTE;

/**
 * Login codes. They aren't sent as SMS: developers read them on the control page. Codes exist only in memory,
 * because after a restart the app can request new ones.
 */
export class SmsCodes {
  private readonly sent = new Map<string, SentCode>();
  private readonly attempts: AttemptLimiter;

  constructor(private readonly now: Clock) {
    // Four digits are easy to guess, so wrong attempts count across all codes that were sent to a number.
    this.attempts = new AttemptLimiter(now, [
      { scope: 'source', max: 5 },
      { scope: 'source', max: 20, windowMs: DAY },
      { scope: 'account', max: 20, windowMs: DAY },
      { scope: 'address', max: 30 },
    ]);
  }

  send(phone: string): void {
    const code = String(randomInt(10_000)).padStart(4, '0');
    this.sent.delete(phone);
    this.sent.set(phone, { phone, code, at: this.now() });
  }

  /** Redeems a code. Resolves to false if the code is wrong, expired or already used. */
  accept(phone: string, code: string, source: AttemptSource): Promise<boolean> {
    const { address } = source;
    return this.attempts.try(phone, source, () => {
      const sent = this.sent.get(phone);
      const isRight = sent?.code === code && sent.at + VALIDITY_MS >= this.now();
      if (!isRight) return false;
      sent.used ??= { by: address, at: this.now() };
      return sent.used.by === address && sent.used.at + REPEAT_PERIOD_MS > this.now();
    });
  }

  /** The codes that haven't been used yet, newest first. */
  latest(): Pick<SentCode, 'phone' | 'code' | 'at'>[] {
    const unused = [...this.sent.values()].filter(({ used }) => !used);
    return unused.reverse().map(({ phone, code, at }) => ({ phone, code, at }));
  }
}
