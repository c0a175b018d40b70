import { Ali, Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { callApi } from './callApi';

export const PayWechat = {
  appPay: (productIdentity: string) => callApi(Wechat.method.appPay, { productIdentity }),
  query: (orderNum: string) => callApi(Wechat.method.query, { orderNum }),
};

export const PayAli = {
  appPay: (productIdentity: string) => callApi(Ali.method.appPay, { productIdentity }),
  query: (orderNum: string) => callApi(Ali.method.query, { orderNum }),
};
