/*
 * Sends login codes by SMS within two limits, one per phone number and one per network address.
 * The limiters are created once with the service and shared by its calls, so their counts last as
 * long as the service object.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Sms } from '@/api/schema/gen/third/v1/third_pb';
import type { Backend } from '../backend';
import { MINUTE } from '../clock';
import { resourceExhausted } from '../gateway/errors';
import { RateLimiter } from '../gateway/rateLimiter';
import { badPhone, isPhone } from './loginService';
import { attemptSourceOf } from './trustedDevices';

export function smsService({ smsCodes, users, now }: Backend): Partial<ServiceImpl<typeof Sms>> {
  const perNumber = new RateLimiter(now, 5, 10 * MINUTE);
  const perAddress = new RateLimiter(now, 100, 10 * MINUTE);
  return {
    sendCodeByTencent({ phone }, context) {
      // For a number without an account there is no owner, so no device counts as trusted and
      // `trustedDevice` becomes an empty string.
      const { address, trustedDevice = '' } = attemptSourceOf(context, users.withPhone(phone));
      if (!isPhone(phone)) throw badPhone();
      // Trusted devices have a limit of their own, so that strangers can't use up the owner's codes.
      const key = `${phone} ${trustedDevice}`;
      // Both limits are checked before either is counted, so a refused request uses up neither of
      // them.
      if (!perNumber.allows(key) || !perAddress.allows(address))
        throw resourceExhausted('发送过于频繁，请稍后再试', 'Too many codes requested. Try again later');
      perNumber.count(key);
      perAddress.count(address);
      smsCodes.send(phone);
      return {};
    },
  };
}
