import { askStandIn } from './standIn';
import { askForConsent, say, type VendorLook } from './vendorScreen';

const SILENT = 'silent';

/**
 * Lets the phone's owner pay an order at WeChat or Alipay. False: he went back, or the money didn't arrive. Now and
 * then such an app is ended before it answers: that can be chosen, too.
 */
export async function payAtVendor(vendor: VendorLook, order: Record<string, string>): Promise<boolean> {
  const consent = {
    ...vendor,
    question: say('确认付款给 Quon', 'Pay Quon'),
    detail: say(
      '订单由 Quon 创建，金额以页面所示为准',
      'The order is Quon’s, at the price that its page shows',
    ),
    yes: say('立即支付', 'Pay now'),
    no: say('取消', 'Cancel'),
    also: {
      label: say('支付，但不返回结果', 'Pay, and never answer'),
      answer: () => askStandIn('pay', order).then(() => SILENT),
    },
  };
  const pay = async () => {
    await askStandIn('pay', order);
    return true;
  };
  const answer = await askForConsent<boolean | typeof SILENT>(consent, pay).catch(() => false);
  if (answer === SILENT) return new Promise(() => {});
  return answer === true;
}
