import { PayAli, PayWechat } from '@/api/client/pay';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';

export type PayWay = 'wechat' | 'alipay';

type Needed = Pick<Services, 'device' | 'currentUser' | 'store'>;

interface OpenOrder {
  number: string;
  /** Brings up the payment service's own app. False: the user came back without having paid. */
  pay: () => Promise<boolean>;
}

interface PaymentService {
  order(device: Services['device'], product: string): Promise<OpenOrder | undefined>;
  /** Whether the money is there; the phone's own word for it isn't enough. */
  query(orderNumber: string): Promise<{ isPaid: boolean } | undefined>;
}

const paymentServices: Record<PayWay, PaymentService> = {
  wechat: {
    query: PayWechat.query,
    async order({ weChat }, product) {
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
      return { number: reply.orderNum, pay: async () => (await weChat.pay(order)).errCode === 0 };
    },
  },
  alipay: {
    query: PayAli.query,
    async order({ alipay }, product) {
      const reply = await PayAli.appPay(product);
      if (!reply) return undefined;
      const { orderNum, orderInfo } = reply;
      return { number: orderNum, pay: async () => (await alipay.pay(orderInfo)).resultStatus === 9000 };
    },
  },
};

/**
 * Lets the user pay for a product of the back end, such as "quon_shadow". True once the money has arrived; the user
 * has then been told. What he has bought comes by a message of the back end.
 */
export async function payOrder(services: Needed, way: PayWay, product: string): Promise<boolean> {
  const paymentService = paymentServices[way];
  // An order may have been paid without a word of it: nobody buys the same thing twice for that.
  if (openOrderOf(services)?.product === product && (await whileLoading(findPaidOrder(services))))
    return true;
  const order = await whileLoading(paymentService.order(services.device, product));
  if (!order) return false;
  await keepOpen(services, { way, number: order.number, product });
  if (await order.pay()) return whileLoading(findPaidOrder(services));
  await forget(services);
  return false;
}

/** Looks after an order whose payment nobody has heard of: the app was closed, or the payment service fell silent. */
export async function findPaidOrder(services: Needed): Promise<boolean> {
  const order = openOrderOf(services);
  if (!order) return false;
  const reply = await paymentServices[order.way].query(order.number);
  if (!reply?.isPaid) return false;
  await forget(services);
  setTimeout(() => void tellPaid(services), TOLD_AFTER);
  return true;
}

interface KeptOrder {
  way: PayWay;
  number: string;
  product: string;
}

function openOrderOf({ store, currentUser }: Needed): KeptOrder | undefined {
  const text = store.getString(currentUser.userKey('_open_order'));
  return text ? JSON.parse(text) : undefined;
}

const keepOpen = ({ store, currentUser }: Needed, order: KeptOrder) =>
  store.setString(currentUser.userKey('_open_order'), JSON.stringify(order));

const forget = ({ store, currentUser }: Needed) => store.remove(currentUser.userKey('_open_order'));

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
