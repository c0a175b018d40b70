import { askStandIn } from './standIn';
import { askForConsent, say, type VendorLook } from './vendorScreen';

const SILENT = 'silent';

export type Payment = 'paid' | 'cancelled' | 'failed';

/**
 * Lets the user pay an order with WeChat or Alipay. Two more buttons simulate rare problems: the vendor's app closes
 * before it has returned a result, or the vendor notifies Quon's server late.
 */
export async function payAtVendor(vendor: VendorLook, order: Record<string, string>): Promise<Payment> {
  const pay = (paid = order) => askStandIn('pay', paid).then(() => 'paid' as const);
  const consent = {
    ...vendor,
    question: say('确认付款给 Quon', 'Pay Quon'),
    detail: say('订单由 Quon 创建，金额以页面所示为准', 'Ordered from Quon, at the price shown there'),
    yes: say('立即支付', 'Pay now'),
    no: say('取消', 'Cancel'),
    also: [
      {
        label: say('支付，但不返回结果', 'Pay, but don’t return a result'),
        answer: () => askStandIn('pay', order).then(() => SILENT),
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
