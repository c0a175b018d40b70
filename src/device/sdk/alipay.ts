import { payAtVendor } from './vendorPay';
import { say } from './vendorScreen';

export interface AlipaySdk {
  /** Brings up Alipay, and answers once the user has left it: with 9000 when he has paid. */
  pay(orderInfo: string): Promise<{ resultStatus: number }>;
}

const alipay = { company: say('支付宝', 'Alipay'), colour: '#1272fe', icon: 'images/pay_alipay_22.svg' };
const PAID = 9000;
const USER_CANCELLED = 6001;

export class StandInAlipay implements AlipaySdk {
  async pay(orderInfo: string): Promise<{ resultStatus: number }> {
    return { resultStatus: (await payAtVendor(alipay, { orderInfo })) ? PAID : USER_CANCELLED };
  }
}
