import { PayAli, PayWechat } from '@/api/client/pay';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';

export type PayWay = 'wechat' | 'alipay';

type Needed = Pick<Services, 'device' | 'currentUser'>;

/** Asks the payment service whether the money is there; the phone's own word for it isn't enough. */
type Payment = (services: Needed, product: string) => Promise<boolean>;

const payments: Record<PayWay, Payment> = {
  async wechat({ device }, product) {
    const reply = await whileLoading(PayWechat.appPay(product));
    if (!reply?.orderInfo) return false;
    const { appId, partnerId, prepayId, package: packageValue, nonceStr, timestamp, sign } = reply.orderInfo;
    const timeStamp = Number(timestamp);
    if (!Number.isInteger(timeStamp)) throw new Error('WeChat would refuse the order: it has no time');
    const order = { appId, partnerId, prepayId, packageValue, nonceStr, timeStamp, sign };
    if ((await device.weChat.pay(order)).errCode !== 0) return false;
    return (await whileLoading(PayWechat.query(reply.orderNum)))?.isPaid ?? false;
  },
  async alipay({ device }, product) {
    const reply = await whileLoading(PayAli.appPay(product));
    if (!reply) return false;
    if ((await device.alipay.pay(reply.orderInfo)).resultStatus !== 9000) return false;
    return (await whileLoading(PayAli.query(reply.orderNum)))?.isPaid ?? false;
  },
};

/**
 * Lets the user pay for a product of the back end, such as "quon_shadow". True once the money has arrived; the user
 * has then been told. What he has bought comes by a message of the back end.
 */
export async function payOrder(services: Needed, way: PayWay, product: string): Promise<boolean> {
  const isPaid = await payments[way](services, product);
  if (isPaid) setTimeout(() => void tellPaid(services), TOLD_AFTER);
  return isPaid;
}

/** By then the page mostly shows what was bought. */
const TOLD_AFTER = 2000;
let isTelling = false;

async function tellPaid({ currentUser }: Needed): Promise<void> {
  if (isTelling) return;
  isTelling = true;
  const options = {
    title: t('paymentCompleted'),
    content: t('paymentCompletedHint'),
    confirmText: t('gotIt'),
  };
  const isConfirmed = await showConfirmDialog(options).finally(() => {
    isTelling = false;
  });
  if (isConfirmed) await currentUser.refreshMemberInfo();
}

async function whileLoading<Result>(work: Promise<Result>): Promise<Result> {
  showLoading();
  try {
    return await work;
  } finally {
    hideLoading();
  }
}
