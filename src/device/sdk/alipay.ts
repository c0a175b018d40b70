import { type Payment, payAtVendor } from './vendorPay';
import { say } from './vendorScreen';

export interface AlipaySdk {
  /** Brings up Alipay, and answers once the user has left it: with 9000 when he has paid, 6001 when he didn't want to. */
  pay(orderInfo: string): Promise<{ resultStatus: number }>;
}

const alipay = { company: say('支付宝', 'Alipay'), colour: '#1272fe', icon: 'images/pay_alipay_22.svg' };
const statuses: Record<Payment, number> = { paid: 9000, cancelled: 6001, failed: 6002 };

export class StandInAlipay implements AlipaySdk {
  async pay(orderInfo: string): Promise<{ resultStatus: number }> {
    return { resultStatus: statuses[await payAtVendor(alipay, { orderInfo })] };
  }
}
