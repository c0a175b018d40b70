/*
 * Lets the app order products with WeChat Pay or Alipay, and ask whether an order has been paid.
 * Both services create the order for the caller in the same `orders` and differ in the data they
 * return for the SDK. That data carries the order number, as part of `prepayId` or as
 * `out_trade_no`.
 */
import { randomUUID } from 'node:crypto';
import type { ServiceImpl } from '@connectrpc/connect';
import type { Ali, Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import type { Backend } from '../backend';
import { SECOND } from '../clock';
import { callerOf } from '../gateway/authentication';

/** Creates orders that the app passes to the SDK of WeChat Pay. */
export function wechatPayService({ orders, now }: Backend): Partial<ServiceImpl<typeof Wechat>> {
  return {
    appPay({ productIdentity }, context) {
      // Throws for an unknown product or one that the user may not buy, so no payment data is
      // returned then.
      const { num } = orders.create(callerOf(context).userId, productIdentity);
      const orderInfo = {
        appId: 'wx0123456789abcdef',
        partnerId: '1900000109',
        prepayId: `wx${num}`,
        package: 'Sign=WXPay',
        nonceStr: randomUUID().replaceAll('-', ''),
        timestamp: String(Math.floor(now() / SECOND)),
        sign: randomUUID().replaceAll('-', '').toUpperCase(),
      };
      return { orderNum: num, orderInfo };
    },
    // Also false for an order of another user.
    query: ({ orderNum }, context) => ({ isPaid: orders.isPaid(callerOf(context).userId, orderNum) }),
  };
}

export function aliPayService({ orders }: Backend): Partial<ServiceImpl<typeof Ali>> {
  return {
    appPay({ productIdentity }, context) {
      const { num } = orders.create(callerOf(context).userId, productIdentity);
      const text = new URLSearchParams({ app_id: '2021000000000000', out_trade_no: num, sign: randomUUID() });
      return { orderNum: num, orderInfo: String(text) };
    },
    query: ({ orderNum }, context) => ({ isPaid: orders.isPaid(callerOf(context).userId, orderNum) }),
  };
}
