import { randomInt } from 'node:crypto';
import { type Clock, day, minute } from '../clock';
import { tooManyAttempts } from '../gateway/errors';
import { RateLimiter } from '../gateway/rateLimiter';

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
 *
 * Four digits are soon guessed. What counts are therefore the wrong ones for a number, however many codes were sent
 * to it, and those of one caller, however many numbers he tries.
 */
export class SmsCodes {
  private readonly sent = new Map<string, SentCode>();

  private readonly guesses: [RateLimiter, name: 'phone' | 'caller'][];

  constructor(private readonly now: Clock) {
    this.guesses = [
      [new RateLimiter(now, 5, 10 * minute), 'phone'],
      [new RateLimiter(now, 20, day), 'phone'],
      [new RateLimiter(now, 30, 10 * minute), 'caller'],
    ];
  }

  send(phone: string): void {
    const code = String(randomInt(10_000)).padStart(4, '0');
    this.sent.delete(phone);
    this.sent.set(phone, { phone, code, at: this.now() });
  }

  /** Takes a code once, and again from the same caller while he may have missed the answer. */
  accept(phone: string, code: string, caller: string): boolean {
    const names = { phone, caller };
    if (!this.guesses.every(([limiter, name]) => limiter.allows(names[name]))) throw tooManyAttempts();
    const sent = this.sent.get(phone);
    const isRight =
      sent !== undefined &&
      sent.at + validFor >= this.now() &&
      sent.code === code &&
      (!sent.used || (sent.used.by === caller && sent.used.at + repeatableFor > this.now()));
    if (isRight) sent.used ??= { by: caller, at: this.now() };
    else for (const [limiter, name] of this.guesses) limiter.count(names[name]);
    return isRight;
  }

  /** What would have arrived on the phones, newest first. */
  latest(): Pick<SentCode, 'phone' | 'code' | 'at'>[] {
    const unused = [...this.sent.values()].filter(({ used }) => !used);
    return unused.reverse().map(({ phone, code, at }) => ({ phone, code, at }));
  }
}
