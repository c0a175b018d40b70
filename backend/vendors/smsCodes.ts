import { randomInt } from 'node:crypto';
import { type Guesser, Guesses } from '../accounts/guesses';
import { type Clock, day, minute } from '../clock';

interface SentCode {
  phone: string;
  code: string;
  at: number;
  /** Who used it first, and when. */
  used?: { by: string; at: number };
}

const validFor = 10 * minute;
/** Whoever missed the answer asks again. */
export const repeatableFor = minute;

/**
 * Login codes on their way to phones. No SMS leaves this machine: people read them on the control page.
 * Kept in memory on purpose, a restart simply asks for a new code.
 * Four digits are soon guessed: wrong ones count however many codes were sent.
 */
export class SmsCodes {
  private readonly sent = new Map<string, SentCode>();
  private readonly guesses: Guesses;

  constructor(private readonly now: Clock) {
    this.guesses = new Guesses(now, [
      ['guesser', 5],
      ['guesser', 20, day],
      ['number', 20, day],
      ['caller', 30],
    ]);
  }

  send(phone: string): void {
    const code = String(randomInt(10_000)).padStart(4, '0');
    this.sent.delete(phone);
    this.sent.set(phone, { phone, code, at: this.now() });
  }

  /** Takes a code once, and again from the same caller while he may have missed the answer. */
  accept(phone: string, code: string, guesser: Guesser): Promise<boolean> {
    const { address } = guesser;
    return this.guesses.try(phone, guesser, () => {
      const sent = this.sent.get(phone);
      const isRight =
        sent !== undefined &&
        sent.at + validFor >= this.now() &&
        sent.code === code &&
        (!sent.used || (sent.used.by === address && sent.used.at + repeatableFor > this.now()));
      if (isRight) sent.used ??= { by: address, at: this.now() };
      return isRight;
    });
  }

  /** What would have arrived on the phones, newest first. */
  latest(): Pick<SentCode, 'phone' | 'code' | 'at'>[] {
    const unused = [...this.sent.values()].filter(({ used }) => !used);
    return unused.reverse().map(({ phone, code, at }) => ({ phone, code, at }));
  }
}
