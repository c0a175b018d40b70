import { createHash } from 'node:crypto';
import type { HandlerContext } from '@connectrpc/connect';
import { type Clock, minute } from '../clock';
import { addressKey } from '../gateway/authentication';
import { tooManyAttempts } from '../gateway/errors';
import { RateLimiter } from '../gateway/rateLimiter';
import type { Stores } from '../stores';
import type { User } from './users';

/** Who tries to open an account: a phone on which its owner has been before, or some caller. */
export interface Guesser {
  address: string;
  ownPhone?: string;
}

/** Whose wrong guesses count together: one guesser's at a number, all strangers' at it, or a caller's at any number. */
type Scope = 'guesser' | 'number' | 'caller';

/** Slows down guessing what opens an account. Strangers can't use up the tries of its owner's phones, and lock him out. */
export class Guesses {
  private readonly limits: [RateLimiter, Scope][];

  constructor(now: Clock, limits: [Scope, allowed: number, window?: number][]) {
    this.limits = limits.map(([scope, allowed, window = 10 * minute]) => [
      new RateLimiter(now, allowed, window),
      scope,
    ]);
  }

  /** Whether a guess is right. It counts before that is known, which may take a while: many at once are many. */
  async try(
    number: string,
    { address, ownPhone }: Guesser,
    isRight: () => boolean | Promise<boolean>,
  ): Promise<boolean> {
    const names: Partial<Record<Scope, string>> = ownPhone
      ? { guesser: `${number} ${ownPhone}` }
      : { guesser: `${number} ${address}`, number, caller: address };
    const counted = this.limits.flatMap(([limiter, scope]) => {
      const name = names[scope];
      return name === undefined ? [] : [{ limiter, name }];
    });
    if (!counted.every(({ limiter, name }) => limiter.allows(name))) throw tooManyAttempts();
    for (const { limiter, name } of counted) limiter.count(name);
    const hasFound = await isRight();
    if (hasFound) for (const { limiter, name } of counted) limiter.takeBack(name);
    return hasFound;
  }
}

export function guesserOf(context: HandlerContext, owner: User | undefined): Guesser {
  const phone = phoneOf(context);
  const isOwn = phone !== undefined && owner?.phones?.includes(phone);
  return { address: context.values.get(addressKey), ownPhone: isOwn ? phone : undefined };
}

const MOST_PHONES = 10;

/** Its user has proved that he is the account's owner. */
export function notePhone({ users }: Stores, { id, phones = [] }: User, context: HandlerContext): void {
  const phone = phoneOf(context);
  if (phone === undefined || phones.includes(phone)) return;
  users.patch(id, { phones: [...phones, phone].slice(-MOST_PHONES) });
}

/** Stands for the phone that calls: whoever reads it can't pass for that phone. */
function phoneOf({ requestHeader }: HandlerContext): string | undefined {
  const guid = requestHeader.get('x-guid');
  return guid ? createHash('sha256').update(guid).digest('base64url') : undefined;
}
