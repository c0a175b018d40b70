import { type Payment, payWithVendor } from './vendorPay';
import { inPhoneLanguage } from './vendorScreen';

export interface AlipaySdk {
  /** Opens Alipay. Resolves when the user returns, with the status 9000 for paid or 6001 for canceled. */
  pay(orderInfo: string): Promise<{ resultStatus: number }>;
}

const alipay = {
  company: inPhoneLanguage('支付宝', 'Alipay'),
  color: '#1272fe',
  icon: 'images/pay_alipay_22.svg',
};
const statuses: Record<Payment, number> = { paid: 9000, canceled: 6001, failed: 6002 };

export class SimulatedAlipay implements AlipaySdk {
  async pay(orderInfo: string): Promise<{ resultStatus: number }> {
    return { resultStatus: statuses[await payWithVendor(alipay, { orderInfo })] };
  }
}
