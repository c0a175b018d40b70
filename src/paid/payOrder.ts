import { observable, runInAction } from 'mobx';
import { PayAli, PayWechat } from '@/api/client/pay';
import { Product } from '@/api/client/product';
import { Backoff } from '@/api/client/untilReachable';
import type { Services } from '@/app/services';
import { ofSession } from '@/app/session/Session';
import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';

export type PayWay = 'wechat' | 'alipay';

interface OpenOrder {
  number: string;
  /** Brings up the payment service's own app. False: the user has left it, perhaps while his payment went through. */
  pay: () => Promise<boolean>;
}

interface PaymentService {
  order(device: Services['device'], product: string): Promise<OpenOrder | undefined>;
  /** Whether the money is there; the phone's own word for it isn't enough. */
  query(orderNumber: string, onMissing: () => void): Promise<{ isPaid: boolean } | undefined>;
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
      return { number: reply.orderNum, pay: async () => (await weChat.pay(order)).errCode !== -2 };
    },
  },
  alipay: {
    query: PayAli.query,
    async order({ alipay }, product) {
      const reply = await PayAli.appPay(product);
      if (!reply) return undefined;
      const { orderNum, orderInfo } = reply;
      return { number: orderNum, pay: async () => (await alipay.pay(orderInfo)).resultStatus !== 6001 };
    },
  },
};

/** One thing is bought at a time, whatever else is tapped meanwhile. */
const workOf = ofSession(({ reportError }) => new ButtonWork(reportError));

/**
 * Lets the user pay for a product of the back end, such as "quon_shadow". True once the money has arrived; the user
 * has then been told. What he has bought comes by a message of the back end.
 */
export async function payOrder(services: Services, way: PayWay, product: string): Promise<boolean> {
  const work = workOf(services);
  const open = openOrderOf(services);
  if (open) {
    const isPaid = await settleAwaited(services, open);
    // Nobody pays twice because there was no word of the first time: he hears of it before he buys anything else.
    if (open.product === product && isPaid !== false) return isPaid ?? false;
    if (isPaid && open.number !== shownNumber) return false;
  }
  const order = await work.run(() => makeOrder(services, way, product));
  if (!order || !(await order.pay())) return false;
  return (await settleAwaited(services, order)) ?? false;
}

/** Whoever comes back from a payment on a dead line hears that it has gone through once the server answers. */
async function settleAwaited(services: Services, order: KeptOrder): Promise<boolean | undefined> {
  const isPaid = await workOf(services).run(() => settle(services, order));
  if (isPaid === undefined)
    void new Backoff()
      .wait()
      .then(() => findPaidOrder(services))
      .catch(services.reportError);
  return isPaid;
}

/** Looks after an order whose payment nobody has heard of: the app was closed, or the payment service fell silent. */
export async function findPaidOrder(services: Services): Promise<boolean> {
  const order = openOrderOf(services);
  return order !== undefined && (await settle(services, order)) === true;
}

interface KeptOrder {
  way: PayWay;
  number: string;
  product: string;
}

async function makeOrder(services: Services, way: PayWay, product: string) {
  const made = await paymentServices[way].order(services.device, product);
  if (!made) return undefined;
  const order = { way, product, ...made };
  await services.store.setString(keyOf(services), JSON.stringify(order));
  return order;
}

/** Whether an order is paid; nothing when that can't be found out. One that has expired, and is gone, never was. */
async function settle(services: Services, order: KeptOrder): Promise<boolean | undefined> {
  let isGone = false;
  const reply = await paymentServices[order.way].query(order.number, () => {
    isGone = true;
  });
  if (reply?.isPaid) tellPaid(services, order);
  return isGone ? false : reply?.isPaid;
}

const keyOf = ({ currentUser }: Services) => currentUser.userKey('_open_order');

function openOrderOf(services: Services): KeptOrder | undefined {
  const text = services.store.getString(keyOf(services));
  return text ? JSON.parse(text) : undefined;
}

/** Another order may have taken its place. */
async function forget(services: Services, { number }: KeptOrder): Promise<void> {
  if (openOrderOf(services)?.number === number) await services.store.remove(keyOf(services));
}

/** By then the page mostly shows what was bought. */
const TOLD_AFTER = 2000;
let telling: ReturnType<typeof setTimeout> | undefined;
let isTelling = false;
/** Of the order that a dialog tells of just now: a notification may lead the user on before he closes that. */
let shownNumber = '';

/** The product whose payment was confirmed last: the page that sold it closes, however long that took. */
export const soldProduct = observable.box<{ product: string }>(undefined, { deep: false });

/** Once for each order. It stays open until the user has seen that: the app may be closed before. */
function tellPaid(services: Services, order: KeptOrder): void {
  runInAction(() => soldProduct.set(order));
  void Product.forgetActivityList();
  clearTimeout(telling);
  telling = setTimeout(async () => {
    if (isTelling || openOrderOf(services)?.number !== order.number) return;
    isTelling = true;
    const goods = await goodsOf(services, order);
    shownNumber = order.number;
    await showTipDialog(goods ?? t('paymentCompletedHint'), { title: t('paymentCompleted') });
    shownNumber = '';
    isTelling = false;
    await forget(services, order);
    // Perhaps it has come meanwhile. On a dead line it shows once the server answers again.
    if (goods || (await goodsOf(services, order))) return;
    await new Backoff().wait();
    await goodsOf(services, order);
  }, TOLD_AFTER);
}

/** What the money has brought; nothing as long as it isn't there. */
async function goodsOf({ currentUser }: Services, { product }: KeptOrder): Promise<string | undefined> {
  if (product.startsWith('quon_coin')) {
    const reply = await Product.getCoin();
    return reply && `${t('balance')} ${Math.floor(reply.coin)} ${t('sparks')}`;
  }
  if (product === 'quon_shadow') {
    if (!(await currentUser.refreshCurrentUserIfSet())) return undefined;
    const { shadowCount } = currentUser.profile;
    return shadowCount > 0 ? t('pinsOwned', { x: shadowCount }) : undefined;
  }
  if (!(await currentUser.refreshMemberInfo())) return undefined;
  const { valid, expireTime } = currentUser.membership;
  return valid ? t('vipExpires', { x: expireTime }) : undefined;
}
