import { callSimulatedServer } from './simulation';
import { inPhoneLanguage, showConsentScreen, type VendorBrand } from './vendorScreen';

export type Payment = 'paid' | 'canceled' | 'failed';

interface Bill {
  titles: { zh: string; en: string };
  /** In yuan. */
  price: number;
}

/**
 * Lets the user pay for an order with WeChat or Alipay. Two test buttons simulate rare problems: the vendor's
 * app closes without returning a result, or the vendor notifies the back end late.
 */
export async function payWithVendor(vendor: VendorBrand, order: Record<string, string>): Promise<Payment> {
  const bill = await callSimulatedServer<Bill>('bill', order).catch(() => undefined);
  if (!bill) return 'failed';
  const amount = `¥${bill.price.toFixed(2)}`;
  const pay = async (details = order): Promise<Payment> => {
    await callSimulatedServer('pay', details);
    return 'paid';
  };
  let returnsResult = true;
  const payment = await showConsentScreen<Payment>({
    ...vendor,
    question: inPhoneLanguage(`向 Quon 付款 ${amount}`, `Pay Quon ${amount}`),
    detail: inPhoneLanguage(bill.titles.zh, bill.titles.en),
    acceptLabel: inPhoneLanguage('立即支付', 'Pay now'),
    declineLabel: inPhoneLanguage('取消', 'Cancel'),
    onAccept: () => pay(),
    testOptions: [
      {
        label: inPhoneLanguage('支付，但不返回结果', 'Pay, but don’t return a result'),
        async onClick() {
          const result = await pay();
          returnsResult = false;
          return result;
        },
      },
      {
        label: inPhoneLanguage('支付，但延迟通知 Quon', 'Pay, but notify Quon late'),
        onClick: () => pay({ ...order, notice: 'late' }),
      },
    ],
  }).catch((): Payment => 'failed');
  if (!returnsResult) return new Promise(() => {});
  return payment ?? 'canceled';
}
