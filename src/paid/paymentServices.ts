import { PayAli, PayWechat } from '@/api/client/pay';
import type { Services } from '@/app/services';

export type PayWay = 'wechat' | 'alipay';

interface PreparedPayment {
  orderNumber: string;
  /**
   * Brings up the payment service's own app. Whether the user has paid, as far as that knows; false when he left, perhaps
   * while his payment went through.
   */
  pay: () => Promise<boolean | undefined>;
}

interface PaymentService {
  prepare(device: Services['device'], product: string): Promise<PreparedPayment | undefined>;
  /** Whether the money is there; the phone's own word for it isn't enough. */
  query(orderNumber: string, onMissing: () => void): Promise<{ isPaid: boolean } | undefined>;
}

const weChatAnswers: Record<number, boolean> = { 0: true, [-2]: false };
const alipayAnswers: Record<number, boolean> = { 9000: true, 6001: false };

export const paymentServices: Record<PayWay, PaymentService> = {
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
      if (!Number.isInteger(timeStamp)) throw new Error('WeChat would refuse the order: it has no time');
      const order = { appId, partnerId, prepayId, packageValue, nonceStr, timeStamp, sign };
      return {
        orderNumber: reply.orderNum,
        pay: async () => weChatAnswers[(await weChat.pay(order)).errCode],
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
        pay: async () => alipayAnswers[(await alipay.pay(orderInfo)).resultStatus],
      };
    },
  },
};
