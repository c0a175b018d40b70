import type { ServiceImpl } from '@connectrpc/connect';
import type { Sms } from '@/api/schema/gen/third/v1/third_pb';
import type { Backend } from '../backend';
import { minute } from '../clock';
import { resourceExhausted } from '../gateway/errors';
import { RateLimiter } from '../gateway/rateLimiter';
import { guesserOf } from './guesses';
import { badPhone, isPhone } from './loginService';

/** Codes that prove whose phone it is. */
export function smsService({ smsCodes, users, now }: Backend): Partial<ServiceImpl<typeof Sms>> {
  const recent = new RateLimiter(now, 5, 10 * minute);
  const fromCaller = new RateLimiter(now, 100, 10 * minute);
  return {
    sendCodeByTencent({ phone }, context) {
      const { address, ownPhone = '' } = guesserOf(context, users.withPhone(phone));
      if (!isPhone(phone)) throw badPhone();
      // Strangers can't use up the codes of its owner's phones.
      const name = `${phone} ${ownPhone}`;
      if (!recent.allows(name) || !fromCaller.allows(address))
        throw resourceExhausted('发送过于频繁，请稍后再试', 'Too many codes requested. Try again later');
      recent.count(name);
      fromCaller.count(address);
      smsCodes.send(phone);
      return {};
    },
  };
}
