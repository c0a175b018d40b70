/*
 * Tells the app what the caller owns (membership, Sparks and pins) and which offer is open to
 * them, and lets them move pins or turn them on and off. The service keeps no state: every method
 * takes the user from the request's context and passes the id to the backend's stores. No request
 * names an owner, so callers reach only their own data.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Product } from '@/api/schema/gen/product/v1/product_pb';
import type { Backend } from '../backend';
import { SECOND } from '../clock';
import { dateText, dateTimeText } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { notFound } from '../gateway/errors';
import { cityAt } from '../places/regions';
import { NEW_USER_OFFER } from './products';

/**
 * `pins.change` returns false both for a number that doesn't exist and for another user's pin, so
 * callers can't tell the two cases apart.
 */
const unknownPin = () => notFound('Quon线索不存在', 'Quon Pin not found');

/** Returns what the caller has bought, and current offers. */
export function productService(backend: Backend): Partial<ServiceImpl<typeof Product>> {
  const { memberships, balances, pins, orders } = backend;
  return {
    getMemberInfo(_, context) {
      const membership = memberships.current(callerOf(context).userId);
      if (!membership) return { valid: false };
      const { level, until, product } = membership;
      return { valid: true, vipLevel: level, expireTime: dateText(until), productIdentity: product };
    },

    getCoin: (_, context) => ({ coin: balances.balance(callerOf(context).userId) }),

    getActivityList(_, context) {
      const { userId, language } = callerOf(context);
      const timeLeft = orders.offerTimeLeftMs(userId);
      // Zero time left also counts as no offer.
      if (!timeLeft) return { list: [] };
      const zh = language === 'zh';
      // The seconds are rounded up: with 1.2 seconds left the app gets 2, and never 0 while the
      // offer is open. `BigInt` would also throw on a fraction.
      const offer = {
        productIdentity: NEW_USER_OFFER,
        productName: zh ? '一个月会员' : 'One month of VIP',
        activityName: zh ? '新人专享' : 'New user offer',
        remainingSeconds: BigInt(Math.ceil(timeLeft / SECOND)),
      };
      return { list: [offer] };
    },

    getShadowList(_, context) {
      // Includes pins that are turned off or not placed yet, since the app needs their numbers for
      // the two updates below. `city` stays undefined where `cityAt` finds none.
      const list = pins.of(callerOf(context).userId).map((pin) => ({
        shadowNumber: pin.number,
        valid: pin.valid,
        createTime: dateTimeText(pin.createdAt),
        updateTime: dateTimeText(pin.updatedAt),
        latitude: pin.lat,
        longitude: pin.lng,
        city: cityAt(pin.lat, pin.lng)?.name,
      }));
      return { list };
    },

    updateShadowLocation({ shadowNumber, latitude, longitude }, context) {
      const { userId } = callerOf(context);
      // Passes only the coordinates, so moving a pin doesn't turn it on.
      if (!pins.change(userId, shadowNumber, { lat: latitude, lng: longitude })) throw unknownPin();
      return {};
    },

    updateShadowValid({ shadowNumber, valid }, context) {
      if (!pins.change(callerOf(context).userId, shadowNumber, { valid })) throw unknownPin();
      return {};
    },
  };
}
