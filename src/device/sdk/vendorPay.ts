import { callSimulatedServer } from './simulation';
import { askForConsent, say, type VendorLook } from './vendorScreen';

const SILENT = 'silent';

export type Payment = 'paid' | 'cancelled' | 'failed';

interface Bill {
  titles: { zh: string; en: string };
  /** In yuan. */
  price: number;
}

/**
 * Lets the user pay an order with WeChat or Alipay. Two test options simulate rare problems: the vendor's app closes
 * before it has returned a result, or the vendor notifies Quon's server late.
 */
export async function payAtVendor(vendor: VendorLook, order: Record<string, string>): Promise<Payment> {
  const bill = await callSimulatedServer<Bill>('bill', order).catch(() => undefined);
  if (!bill) return 'failed';
  const amount = `¥${bill.price.toFixed(2)}`;
  const pay = (paid = order) => callSimulatedServer('pay', paid).then(() => 'paid' as const);
  const consent = {
    ...vendor,
    question: say(`向 Quon 付款 ${amount}`, `Pay Quon ${amount}`),
    detail: say(bill.titles.zh, bill.titles.en),
    yes: say('立即支付', 'Pay now'),
    no: say('取消', 'Cancel'),
    testOptions: [
      {
        label: say('支付，但不返回结果', 'Pay, but don’t return a result'),
        answer: () => callSimulatedServer('pay', order).then(() => SILENT),
      },
      {
        label: say('支付，但延迟通知 Quon', 'Pay, but notify Quon late'),
        answer: () => pay({ ...order, notice: 'late' }),
      },
    ],
  };
  const answer = await askForConsent<Payment | typeof SILENT>(consent, pay).catch(() => 'failed' as const);
  if (answer === SILENT) return new Promise(() => {});
  return answer ?? 'cancelled';
}
