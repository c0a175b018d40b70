/*
 * Sends the payment requests of two providers through the same pair of methods. `query` passes the
 * caller's `onMissing` on to `callApi`, while `appPay` uses no options.
 */
import { Ali, Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { callApi } from './callApi';

export const PayWechat = {
  appPay: (productIdentity: string) => callApi(Wechat.method.appPay, { productIdentity }),
  query: (orderNum: string, onMissing: () => void) =>
    callApi(Wechat.method.query, { orderNum }, { onMissing }),
};

export const PayAli = {
  appPay: (productIdentity: string) => callApi(Ali.method.appPay, { productIdentity }),
  query: (orderNum: string, onMissing: () => void) => callApi(Ali.method.query, { orderNum }, { onMissing }),
};
