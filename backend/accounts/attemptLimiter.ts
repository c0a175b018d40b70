import { type Clock, MINUTE } from '../clock';
import { tooManyAttempts } from '../gateway/errors';
import { RateLimiter } from '../gateway/rateLimiter';

/** The device or network address from which somebody tries to log in to an account. */
export interface AttemptSource {
  address: string;
  /** The device's hash, if the account's owner has logged in on this device before. */
  trustedDevice?: string;
}

/**
 * Which failed attempts share a limit:
 * - source: attempts to log in to one account from one device or address
 * - account: attempts to log in to one account from all untrusted devices
 * - address: attempts to log in to any account from one address
 */
type Scope = 'source' | 'account' | 'address';

interface AttemptLimit {
  scope: Scope;
  max: number;
  /** By default, ten minutes. */
  windowMs?: number;
}

/**
 * Limits how often passwords and codes can be guessed. Trusted devices have a limit of their own, so that
 * strangers can't lock the owner out by guessing.
 */
export class AttemptLimiter {
  private readonly limits: { scope: Scope; limiter: RateLimiter }[];

  constructor(now: Clock, limits: AttemptLimit[]) {
    this.limits = limits.map(({ scope, max, windowMs = 10 * MINUTE }) => ({
      scope,
      limiter: new RateLimiter(now, max, windowMs),
    }));
  }

  /**
   * Runs `isRight` and resolves to its result. Throws an error if a limit is reached. Failed attempts count
   * toward the limits. Pending attempts count too, because parallel attempts could otherwise exceed a limit.
   * `account` is a phone number or a user id.
   */
  async try(
    account: string,
    source: AttemptSource,
    isRight: () => boolean | Promise<boolean>,
  ): Promise<boolean> {
    const counters = this.countersFor(account, source);
    if (!counters.every(({ limiter, key }) => limiter.allows(key))) throw tooManyAttempts();
    for (const { limiter, key } of counters) limiter.count(key);
    const isSuccessful = await isRight();
    if (isSuccessful) for (const { limiter, key } of counters) limiter.uncount(key);
    return isSuccessful;
  }

  /** The limits that apply to an attempt, each with the key of its counter. */
  private countersFor(
    account: string,
    { address, trustedDevice }: AttemptSource,
  ): { limiter: RateLimiter; key: string }[] {
    const keys: Partial<Record<Scope, string>> = trustedDevice
      ? { source: `${account} ${trustedDevice}` }
      : { source: `${account} ${address}`, account, address };
    return this.limits.flatMap(({ limiter, scope }) => {
      const key = keys[scope];
      return key === undefined ? [] : [{ limiter, key }];
    });
  }
}
