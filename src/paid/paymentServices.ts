import { PayAli, PayWechat } from '@/api/client/pay';
import type { WechatAppPayReply_OrderInfo } from '@/api/schema/gen/pay/v1/pay_pb';
import type { Services } from '@/app/services';
import type { WeChatOrder } from '@/device/sdk/wechat';

export type PaymentMethod = 'wechat' | 'alipay';

interface PreparedPayment {
  orderNumber: string;
  /** Opens the app of WeChat or Alipay. Resolves when the user returns. */
  pay: () => Promise<PaymentResult>;
}

/** The result that the payment app returns. It isn't reliable: even a canceled payment may have succeeded. */
type PaymentResult = 'paid' | 'canceled' | 'unknown';

interface PaymentService {
  prepare(device: Services['device'], product: string): Promise<PreparedPayment | undefined>;
  /** Asks the server whether the order is paid. */
  query(orderNumber: string, onMissing: () => void): Promise<{ isPaid: boolean } | undefined>;
}

const weChatResults: Record<number, PaymentResult> = { 0: 'paid', [-2]: 'canceled' };
const alipayResults: Record<number, PaymentResult> = { 9000: 'paid', 6001: 'canceled' };

export const paymentServices: Record<PaymentMethod, PaymentService> = {
  wechat: {
    query: PayWechat.query,
    async prepare({ weChat }, product) {
      const reply = await PayWechat.appPay(product);
      if (!reply?.orderInfo) return undefined;
      const order = toWeChatOrder(reply.orderInfo);
      return {
        orderNumber: reply.orderNum,
        async pay() {
          const { errCode } = await weChat.pay(order);
          return weChatResults[errCode] ?? 'unknown';
        },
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
        async pay() {
          const { resultStatus } = await alipay.pay(orderInfo);
          return alipayResults[resultStatus] ?? 'unknown';
        },
      };
    },
  },
};

/** Converts an order to the format of the WeChat SDK. */
function toWeChatOrder(order: WechatAppPayReply_OrderInfo): WeChatOrder {
  const timeStamp = Number(order.timestamp);
  if (!Number.isInteger(timeStamp)) throw new Error('The WeChat order has no timestamp');
  const { appId, partnerId, prepayId, nonceStr, sign } = order;
  return { appId, partnerId, prepayId, packageValue: order.package, nonceStr, timeStamp, sign };
}
