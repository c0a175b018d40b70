/*
 * Plays whole purchases through the real purchase code, with a simulated server and a simulated
 * WeChat app. The two can disagree, and the cases pin down who wins: only the server makes an
 * order count as paid, whatever WeChat reports. Most cases follow one path: buy, let the server
 * confirm the order by adding its number to a set, move the clock past the delivery time, then
 * close the dialog. Orders live in the phone's store, which lets them outlast a session.
 */
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Product as productApi } from '@/api/client/product';
import { Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Login, User } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { t } from '@/app/texts/texts';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { purchasesOf } from './Purchases';
import { newcomerPlan, regularPlans } from './vip/plans';
import { VipPurchaseController } from './vip/VipPurchaseController';

// The delays for delivery and retries run on a simulated clock, so the cases move it forward
// explicitly instead of waiting.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The three ids reach the three branches of refreshPurchased in PaidOrderDialogs: the prefix
 * 'quon_coin' reloads the balance, 'quon_shadow' the number of pins, and any other id the
 * membership.
 */
const SPARKS = 'quon_coin_6';
const MEMBERSHIP = 'Quon_vip_auto_1';
const PIN = 'quon_shadow';
/** The app announces a paid order after this time. */
const DELIVERY_MS = 2000;

/** The possible results of the WeChat app. */
const weChatReports = {
  payment: async () => ({ errCode: 0 }),
  error: async () => ({ errCode: -1 }),
  cancellation: async () => ({ errCode: -2 }),
  // A promise that stays pending, so code that awaits the result of the payment app doesn't get
  // past that point.
  nothing: () => new Promise<never>(() => {}),
};

/**
 * Starts the app with a fake server that numbers the orders "no-1", "no-2" and so on. `payWithWeChat` is the
 * response of the WeChat app. The test adds the numbers of paid and expired orders to `paid` and `expired`.
 */
async function openShop(payWithWeChat: () => Promise<{ errCode: number }>) {
  const paid = new Set<string>();
  const expired = new Set<string>();
  const server = { isDown: false };
  // Called inside the handlers, so setting server.isDown affects the next request of an app that
  // is already running.
  const checkConnection = () => {
    if (server.isDown) throw new ConnectError('', Code.Unavailable);
  };
  let orders = 0;
  const backEnd = (router: ConnectRouter) => {
    router.service(Wechat, {
      appPay: () => ({ orderNum: `no-${++orders}`, orderInfo: { timestamp: '1700000000' } }),
      query({ orderNum }) {
        checkConnection();
        if (expired.has(orderNum)) throw new ConnectError('订单不存在', Code.NotFound);
        return { isPaid: paid.has(orderNum) };
      },
    });
    router.service(Login, {
      getPublicKey() {
        checkConnection();
        return {};
      },
    });
    router.service(User, {
      getProfile() {
        checkConnection();
        // Each paid order adds one pin to the initial one: after a single paid order the profile
        // reports 1 + 1 = 2.
        return { userId: 7, imUid: 'quon-7', shadowCount: 1 + paid.size };
      },
    });
    router.service(Product, {
      getMemberInfo: () => ({ valid: paid.size > 0, vipLevel: 1 }),
      getActivityList() {
        // Once something is paid, the request for offers fails, so the app can't rely on a fresh
        // reply to learn that the offer is gone.
        if (paid.size > 0) throw new ConnectError('', Code.Unavailable);
        return { list: [{ remainingSeconds: 86_400n }] };
      },
    });
  };
  const { services } = await startTestApp({
    // Each test needs its own token, because some calls of the same session are throttled.
    preferences: { token: crypto.randomUUID(), first_open: true },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd,
  });
  Object.assign(services.device.weChat, { pay: payWithWeChat, isWeChatInstalled: async () => true });
  /** Lets the user buy a product. Returns whether the server has confirmed the payment. */
  const buy = async (product = SPARKS) => {
    const purchases = purchasesOf(services);
    await purchases.buy('wechat', product);
    // Compares the product too. If a pending Sparks order is confirmed during an attempt to buy a
    // membership, the result is false.
    return purchases.lastPaidOrder.get()?.product === product;
  };
  return {
    services,
    paid,
    expired,
    server,
    buy,
    // A function, because destructuring a plain number would freeze it at 0.
    orderCount: () => orders,
    // Reads the raw text stored for user 7. OpenOrders removes the key with the last order, and
    // the text is then empty.
    storedOrders: () => services.store.getString('7_open_order'),
  };
}

/** Waits for the dialog "Payment completed", and closes it. */
async function closePaidDialog() {
  // Expects exactly one open layer, so two dialogs on top of each other would fail here.
  await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(1));
  navigator.close(navigator.top);
}

it('an order counts as paid if the server says so, even if WeChat reports an error', async () => {
  const { buy, paid, orderCount } = await openShop(weChatReports.error);
  expect(await buy()).toBe(false);
  paid.add('no-1');
  // The failed attempt left no-1 in the store. The second attempt finds it paid and finishes
  // without creating no-2.
  expect(await buy()).toBe(true);
  expect(orderCount()).toBe(1);
});

it('a paid membership becomes active even if the server’s notification doesn’t arrive', async () => {
  const { services, paid, buy } = await openShop(weChatReports.payment);
  paid.add('no-1');
  expect(await buy(MEMBERSHIP)).toBe(true);
  await vi.advanceTimersByTimeAsync(DELIVERY_MS);
  // The membership is reloaded before the dialog opens, so it is already active while the dialog
  // is still waiting to be closed.
  await vi.waitFor(() => expect(services.currentUser.isVip).toBe(true));
  await closePaidDialog();
});

it('a payment made while the server is down is confirmed when the server is back', async () => {
  const { services, paid, server, buy } = await openShop(weChatReports.payment);
  paid.add('no-1');
  server.isDown = true;
  expect(await buy(MEMBERSHIP)).toBe(false);
  // Five seconds pass with the server down, so any attempt in that time fails. Nothing calls the
  // purchase code afterwards: the confirmation has to come from the app's own retries.
  await vi.advanceTimersByTimeAsync(5000);
  server.isDown = false;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(services.currentUser.isVip).toBe(true);
  await closePaidDialog();
});

it('a purchased map pin appears in the profile, even if the server is down for a few seconds', async () => {
  const { services, paid, server, buy } = await openShop(weChatReports.payment);
  services.currentUser.profile.shadowCount = 1;
  paid.add('no-1');
  expect(await buy(PIN)).toBe(true);
  // The payment is already confirmed at this point. What fails is only the later reload of the
  // profile.
  server.isDown = true;
  await vi.advanceTimersByTimeAsync(DELIVERY_MS);
  // Closing the dialog lets show() continue. If no delivery message was available, it now starts
  // retryRefresh, which checks at once and once more after a pause.
  await closePaidDialog();
  await vi.advanceTimersByTimeAsync(5000);
  server.isDown = false;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(services.currentUser.profile.shadowCount).toBe(2);
});

it('the one-time offer for new users disappears after the user has bought it', async () => {
  const { services, paid, buy } = await openShop(weChatReports.payment);
  const open = async () => {
    const { controller } = openController(() => new VipPurchaseController(services, () => {}));
    // Gives the page time to request the offers before its plans are read.
    await vi.advanceTimersByTimeAsync(500);
    return controller.plans;
  };
  expect(await open()).toEqual([newcomerPlan, ...regularPlans]);
  paid.add('no-1');
  expect(await buy(newcomerPlan.product)).toBe(true);
  expect(await open()).toEqual(regularPlans);
});

it.each([
  ['closes after the user has bought a membership', MEMBERSHIP, 1],
  ['stays open when a payment for Sparks (the app’s currency) is confirmed', SPARKS, 0],
])('the page that sells memberships %s', async (_, product, closeCount) => {
  const { services, paid, buy } = await openShop(weChatReports.payment);
  const leave = vi.fn();
  openController(() => new VipPurchaseController(services, leave));
  paid.add('no-1');
  expect(await buy(product)).toBe(true);
  expect(leave).toHaveBeenCalledTimes(closeCount);
});

it('the dialog about a paid order doesn’t appear after the user has logged out', async () => {
  const { services, paid, buy } = await openShop(weChatReports.payment);
  // The dialog shows the new balance, so the app loads it first.
  let respond = () => {};
  // Holds back the first balance reply until the session has ended, which puts the logout in the
  // middle of show().
  const balance = new Promise<undefined>((resolve) => {
    respond = () => resolve(undefined);
  });
  const getCoin = vi.spyOn(productApi, 'getCoin').mockReturnValueOnce(balance);
  paid.add('no-1');
  expect(await buy(SPARKS)).toBe(true);
  await vi.advanceTimersByTimeAsync(DELIVERY_MS);
  expect(getCoin).toHaveBeenCalled();
  await services.currentUser.session.end(services.reportError);
  respond();
  await vi.advanceTimersByTimeAsync(0);
  expect(navigator.openLayers).toEqual([]);
  // A stopped show() leaves the order unmarked, so nextOrder still returns it. A second call would
  // mean that the loop went on after the logout.
  expect(getCoin).toHaveBeenCalledOnce();
});

it('a paid order is announced without a dialog if the user has gone to another page', async () => {
  const { paid, buy, storedOrders } = await openShop(weChatReports.payment);
  paid.add('no-1');
  expect(await buy()).toBe(true);
  // Opened during the two seconds of delivery time. PaidOrderDialogs has noted the earlier route
  // by then, finds a different one afterwards and chooses the banner.
  void navigator.openLayer({ kind: 'page', name: '/convo_message_main' });
  await vi.advanceTimersByTimeAsync(DELIVERY_MS);
  await vi.waitFor(() => expect(overlay.toast?.title).toBe(t('paymentCompleted')));
  // Nobody has to close a banner, so the order is removed from the store without any action by the
  // user.
  await vi.waitFor(() => expect(storedOrders()).toBe(''));
  expect(navigator.openLayers.map(({ kind }) => kind)).toEqual(['page']);
  navigator.close(navigator.top);
});

describe('a payment that the payment app hasn’t reported', () => {
  /** Lets the user pay an order. The payment app closes without returning a result. */
  async function payWithoutResult() {
    const shop = await openShop(weChatReports.nothing);
    // Not awaited, because the payment app gives no answer. The order being stored is the sign
    // that the purchase has got far enough.
    void shop.buy();
    await vi.waitFor(() => expect(shop.storedOrders()).not.toBe(''));
    return { ...shop, purchases: purchasesOf(shop.services) };
  }

  it('counts only after the server has confirmed the payment', async () => {
    const { purchases } = await payWithoutResult();
    await purchases.refresh();
    expect(purchases.lastPaidOrder.get()).toBeUndefined();
  });

  it('isn’t requested a second time when the user tries to buy the product again', async () => {
    const { purchases, paid, buy, orderCount } = await payWithoutResult();
    paid.add('no-1');
    // Both run at the same time and come across the same paid order. Neither may create another
    // one.
    const [, isBought] = await Promise.all([purchases.refresh(), buy()]);
    expect(isBought).toBe(true);
    expect(orderCount()).toBe(1);
  });

  it('is confirmed in a dialog before the user can order another product', async () => {
    const { paid, buy, orderCount, storedOrders } = await payWithoutResult();
    paid.add('no-1');
    // The attempt first discovers that no-1 is paid. It then stops without ordering the
    // membership, so the count stays at 1.
    expect(await buy(MEMBERSHIP)).toBe(false);
    expect(orderCount()).toBe(1);
    await vi.advanceTimersByTimeAsync(DELIVERY_MS);
    await vi.waitFor(() => expect(navigator.openLayers.map(({ kind }) => kind)).toEqual(['dialog']));
    // Simulate a purchase on another page, which the user may open from a notification while the dialog is
    // open.
    void buy(MEMBERSHIP);
    // While the dialog for no-1 is open, a new order is possible again and becomes no-2.
    await vi.waitFor(() => expect(orderCount()).toBe(2));
    navigator.close(navigator.top);
    // Checks only for no-1, since no-2 is unpaid and may still be stored.
    await vi.waitFor(() => expect(storedOrders()).not.toContain('no-1'));
  });
});

describe('a product with an unconfirmed payment', () => {
  async function expectPending(buy: (product: string) => Promise<boolean>): Promise<void> {
    // Clears the message of an earlier attempt, which would otherwise satisfy the check below.
    overlay.closeToast();
    expect(await buy(PIN)).toBe(false);
    expect(overlay.toast?.text).toBe(t('paymentBeingConfirmed'));
  }

  it('can’t be bought again, even after a restart', async () => {
    const { services, buy, orderCount } = await openShop(weChatReports.payment);
    await expectPending(buy);
    await services.currentUser.session.end(services.reportError);
    // A new session starts with nothing but what was stored, so the block on buying again has to
    // come from the saved order.
    await services.currentUser.setToken('token-8');
    await expectPending(buy);
    expect(orderCount()).toBe(1);
  });

  it('can be bought again after a day without a confirmation from the server', async () => {
    const { buy, expired, orderCount } = await openShop(weChatReports.payment);
    expired.add('no-1');
    await expectPending(buy);
    // WeChat has reported a payment, so the order keeps blocking the product even though the
    // server answers that it doesn't exist.
    await expectPending(buy);
    expect(orderCount()).toBe(1);
    // 26 hours is safely past the limit of one day. The next attempt then creates no-2.
    vi.setSystemTime(Date.now() + 26 * 60 * 60 * 1000);
    await buy(PIN);
    expect(orderCount()).toBe(2);
  });

  it('is reported as paid in a dialog when the server confirms the payment', async () => {
    const { paid, buy, storedOrders } = await openShop(weChatReports.payment);
    await expectPending(buy);
    // A pending order blocks only its own product: the membership can still be ordered, as no-2.
    expect(await buy(MEMBERSHIP)).toBe(false);
    paid.add('no-1').add('no-2');
    await vi.advanceTimersByTimeAsync(15_000);
    await closePaidDialog();
    await vi.advanceTimersByTimeAsync(5000);
    await closePaidDialog();
    await vi.waitFor(() => expect(storedOrders()).toBe(''));
  });
});

it('a confirmed payment is recognized even if an older app version has stored the order', async () => {
  const { services, paid, storedOrders } = await openShop(weChatReports.payment);
  // A single object without a time, not an array. OpenOrders.all wraps it into a list and sets its
  // time to 0.
  await services.store.setString('7_open_order', '{"way":"wechat","product":"quon_shadow","number":"no-0"}');
  paid.add('no-0');
  await purchasesOf(services).refresh();
  await vi.advanceTimersByTimeAsync(DELIVERY_MS);
  await closePaidDialog();
  await vi.waitFor(() => expect(storedOrders()).toBe(''));
});

it('an order is still recognized as paid after the user has logged out and in again', async () => {
  const { services, paid, buy, orderCount, storedOrders } = await openShop(weChatReports.nothing);
  void buy();
  await vi.waitFor(() => expect(storedOrders()).not.toBe(''));
  const { currentUser } = services;
  await currentUser.logout({ message: '登录已过期' });
  // The same user id as before, because the key of the stored orders begins with it.
  await currentUser.setUserId(7);
  await currentUser.setToken('token-8');
  paid.add('no-1');
  expect(await buy()).toBe(true);
  expect(orderCount()).toBe(1);
});

it('a double tap on the buy button creates only one order', async () => {
  const { buy, orderCount, storedOrders } = await openShop(weChatReports.nothing);
  void buy();
  // This call finishes although WeChat doesn't answer the first one, so the second tap is turned
  // away and doesn't wait for the payment.
  expect(await buy()).toBe(false);
  await vi.waitFor(() => expect(storedOrders()).toContain('no-1'));
  expect(orderCount()).toBe(1);
});

it('canceling an earlier payment doesn’t remove a newer order for the same product', async () => {
  const cancelPayment: (() => void)[] = [];
  const { buy, orderCount, storedOrders } = await openShop(
    () => new Promise((resolve) => cancelPayment.push(() => resolve({ errCode: -2 }))),
  );
  const firstPurchase = buy();
  // The second attempt must start only after WeChat has been opened for the first. Earlier, it
  // would count as a double tap and create no order.
  await vi.waitFor(() => expect(cancelPayment).toHaveLength(1));
  void buy();
  await vi.waitFor(() => expect(cancelPayment).toHaveLength(2));
  // Cancels no-1 while no-2 is still open. Removing orders by product instead of by number would
  // lose no-2.
  cancelPayment[0]!();
  expect(await firstPurchase).toBe(false);
  expect(orderCount()).toBe(2);
  expect(storedOrders()).toContain('no-2');
});

it('an order counts as paid if the server says so, even if WeChat reports a cancellation', async () => {
  const { buy, paid, orderCount } = await openShop(weChatReports.cancellation);
  expect(await buy()).toBe(false);
  // A canceled, unpaid order doesn't block the product, so this attempt creates no-2.
  expect(await buy()).toBe(false);
  paid.add('no-2');
  // No-2 was canceled as well, yet it is still recognized once the server reports it as paid. No
  // third order is created.
  expect(await buy()).toBe(true);
  expect(orderCount()).toBe(2);
});

it('a product can be ordered again after the previous order has expired unpaid', async () => {
  const { buy, paid, expired, orderCount } = await openShop(weChatReports.cancellation);
  expect(await buy()).toBe(false);
  expired.add('no-1');
  // With no-1 expired on the server, this attempt creates no-2, which is canceled in turn and
  // therefore not bought yet.
  expect(await buy()).toBe(false);
  expect(orderCount()).toBe(2);
  paid.add('no-2');
  expect(await buy()).toBe(true);
  expect(orderCount()).toBe(2);
});
