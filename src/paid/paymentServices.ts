import { PayAli, PayWechat } from '@/api/client/pay';
import type { Services } from '@/app/services';

export type PaymentMethod = 'wechat' | 'alipay';

interface PreparedPayment {
  orderNumber: string;
  /** Opens the app of WeChat or Alipay. Resolves when the user returns. */
  pay: () => Promise<PaymentResult>;
}

/**
 * What the phone knows about a payment. Only the server's answer is reliable: even a cancelled payment may
 * have gone through.
 */
type PaymentResult = 'paid' | 'cancelled' | 'unknown';

interface PaymentService {
  prepare(device: Services['device'], product: string): Promise<PreparedPayment | undefined>;
  /** Asks the server whether the order is paid. */
  query(orderNumber: string, onMissing: () => void): Promise<{ isPaid: boolean } | undefined>;
}

const weChatResults: Record<number, PaymentResult> = { 0: 'paid', [-2]: 'cancelled' };
const alipayResults: Record<number, PaymentResult> = { 9000: 'paid', 6001: 'cancelled' };

export const paymentServices: Record<PaymentMethod, PaymentService> = {
  wechat: {
    query: PayWechat.query,
    async prepare({ weChat }, product) {
      const reply = await PayWechat.appPay(product);
      if (!reply?.orderInfo) return undefined;
      const {
        timestamp,
        package: packageValue,
        appId,
        partnerId,
        prepayId,
        nonceStr,
        sign,
      } = reply.orderInfo;
      const timeStamp = Number(timestamp);
      if (!Number.isInteger(timeStamp)) throw new Error('The WeChat order has no timestamp');
      const order = { appId, partnerId, prepayId, packageValue, nonceStr, timeStamp, sign };
      return {
        orderNumber: reply.orderNum,
        pay: async () => weChatResults[(await weChat.pay(order)).errCode] ?? 'unknown',
      };
    },
  },
  alipay: {
    query: PayAli.query,
    async prepare({ alipay }, product) {
      const reply = await PayAli.appPay(product);
      if (!reply) return undefined;
      const { orderNum, orderInfo } = reply;
      return {
        orderNumber: orderNum,
        pay: async () => alipayResults[(await alipay.pay(orderInfo)).resultStatus] ?? 'unknown',
      };
    },
  },
};
