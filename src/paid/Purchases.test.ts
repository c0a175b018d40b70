import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Login, User } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { t } from '@/app/texts/texts';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { purchasesOf } from './Purchases';
import { newcomerPlan, plans } from './vip/plans';
import { VipPurchaseController } from './vip/VipPurchaseController';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A shop that gives each order a number; the user pays, or leaves WeChat without a word. */
async function shop(answer: () => Promise<{ errCode: number }>) {
  const paid = new Set<string>();
  const expired = new Set<string>();
  const line = { isDown: false };
  const reach = () => {
    if (line.isDown) throw new ConnectError('', Code.Unavailable);
  };
  let orders = 0;
  const backEnd = (router: ConnectRouter) => {
    router.service(Wechat, {
      appPay: () => ({ orderNum: `no-${++orders}`, orderInfo: { timestamp: '1700000000' } }),
      query({ orderNum }) {
        reach();
        if (expired.has(orderNum)) throw new ConnectError('订单不存在', Code.NotFound);
        return { isPaid: paid.has(orderNum) };
      },
    });
    router.service(Login, {
      getPublicKey() {
        reach();
        return {};
      },
    });
    router.service(User, {
      getProfile() {
        reach();
        return { userId: 7, imUid: 'quon-7', shadowCount: 1 + paid.size };
      },
    });
    router.service(Product, {
      getMemberInfo: () => ({ valid: paid.size > 0, vipLevel: 1 }),
      getActivityList() {
        if (paid.size > 0) throw new ConnectError('', Code.Unavailable);
        return { list: [{ remainingSeconds: 86_400n }] };
      },
    });
  };
  const { services } = await startTestApp({
    preferences: { token: 'token-7', first_open: true },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd,
  });
  Object.assign(services.device.weChat, { pay: answer, isWeChatInstalled: async () => true });
  /** True once it is paid. */
  const buy = async (product = 'quon_coin_6') => {
    const purchases = purchasesOf(services);
    await purchases.buy('wechat', product);
    return purchases.sold.get()?.product === product;
  };
  return {
    services,
    paid,
    expired,
    line,
    buy,
    orders: () => orders,
    storedOrders: () => services.store.getString('7_open_order'),
  };
}

/** The user has read that his payment is completed. */
async function closeDialog() {
  await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(1));
  navigator.close(navigator.top);
}

it('believes the payment service, not the phone', async () => {
  const { buy, paid, orders } = await shop(async () => ({ errCode: -1 }));
  expect(await buy()).toBe(false);
  paid.add('no-1');
  expect(await buy()).toBe(true);
  expect(orders()).toBe(1);
});

it('makes a member of whoever has paid for it, though the back end’s message doesn’t arrive', async () => {
  const { services, paid, buy } = await shop(async () => ({ errCode: 0 }));
  paid.add('no-1');
  expect(await buy('Quon_vip_auto_1')).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  await vi.waitFor(() => expect(services.currentUser.isVip).toBe(true));
  await closeDialog();
});

it('tells whoever comes back from a payment on a dead line that it has gone through', async () => {
  const { services, paid, line, buy } = await shop(async () => ({ errCode: 0 }));
  paid.add('no-1');
  line.isDown = true;
  expect(await buy('Quon_vip_auto_1')).toBe(false);
  await vi.advanceTimersByTimeAsync(5000);
  line.isDown = false;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(services.currentUser.isVip).toBe(true);
  await closeDialog();
});

it('shows another pin that was paid for as soon as the server can tell of it', async () => {
  const { services, paid, line, buy } = await shop(async () => ({ errCode: 0 }));
  services.currentUser.profile.shadowCount = 1;
  paid.add('no-1');
  expect(await buy('quon_shadow')).toBe(true);
  line.isDown = true;
  await vi.advanceTimersByTimeAsync(2000);
  await closeDialog();
  await vi.advanceTimersByTimeAsync(5000);
  line.isDown = false;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(services.currentUser.profile.shadowCount).toBe(2);
});

it('offers nobody again what newcomers get once, also before the server has said that he has had it', async () => {
  const { services, paid, buy } = await shop(async () => ({ errCode: 0 }));
  const open = async () => {
    const { controller } = openController(() => new VipPurchaseController(services, () => {}));
    await vi.advanceTimersByTimeAsync(500);
    return controller.plans;
  };
  expect(await open()).toEqual([newcomerPlan, ...plans]);
  paid.add('no-1');
  expect(await buy(newcomerPlan.product)).toBe(true);
  expect(await open()).toEqual(plans);
});

it('finds an order that was paid without an answer, tells of it once, and never sells it twice', async () => {
  const { services, paid, buy, orders, storedOrders } = await shop(() => new Promise(() => {}));
  void buy();
  await vi.waitFor(() => expect(storedOrders()).not.toBe(''));
  const purchases = purchasesOf(services);
  await purchases.refresh();
  expect(purchases.sold.get()).toBeUndefined();
  paid.add('no-1');
  expect(await buy('Quon_vip_auto_1')).toBe(false);
  const [, isBought] = await Promise.all([purchases.refresh(), buy()]);
  expect(isBought).toBe(true);
  expect(orders()).toBe(1);
  await vi.advanceTimersByTimeAsync(2000);
  await vi.waitFor(() => expect(navigator.openLayers.map(({ kind }) => kind)).toEqual(['dialog']));
  // A notification may lead him on before he has closed that.
  void buy('Quon_vip_auto_1');
  await vi.waitFor(() => expect(orders()).toBe(2));
  navigator.close(navigator.top);
  await vi.waitFor(() => expect(storedOrders()).not.toContain('no-1'));
});

it('sells nothing again that the phone says is paid, also after a restart, until the server has heard of it', async () => {
  const { services, paid, buy, orders, storedOrders } = await shop(async () => ({ errCode: 0 }));
  const isTold = async () => {
    overlay.closeToast();
    expect(await buy('quon_shadow')).toBe(false);
    expect(overlay.toast?.text).toBe(t('paymentBeingConfirmed'));
  };
  await isTold();
  // The app is closed and opened again.
  await services.currentUser.session.end(services.reportError);
  await services.currentUser.setToken('token-8');
  await isTold();
  expect(await buy('Quon_vip_auto_1')).toBe(false);
  expect(orders()).toBe(2);
  paid.add('no-1').add('no-2');
  // Both payments are told, though nobody taps any more.
  await vi.advanceTimersByTimeAsync(15_000);
  await closeDialog();
  await vi.advanceTimersByTimeAsync(5000);
  await closeDialog();
  await vi.waitFor(() => expect(storedOrders()).toBe(''));
});

it('finds an order that an older version of the app has kept', async () => {
  const { services, paid, storedOrders } = await shop(async () => ({ errCode: 0 }));
  await services.store.setString('7_open_order', '{"way":"wechat","product":"quon_shadow","number":"no-0"}');
  paid.add('no-0');
  await purchasesOf(services).refresh();
  await vi.advanceTimersByTimeAsync(2000);
  await closeDialog();
  await vi.waitFor(() => expect(storedOrders()).toBe(''));
});

it('knows an order again whose user was logged out before he heard that it was paid', async () => {
  const { services, paid, buy, orders, storedOrders } = await shop(() => new Promise(() => {}));
  void buy();
  await vi.waitFor(() => expect(storedOrders()).not.toBe(''));
  const { currentUser } = services;
  await currentUser.logout({ message: '登录已过期' });
  await currentUser.setUserId(7);
  await currentUser.setToken('token-8');
  paid.add('no-1');
  expect([await buy(), orders()]).toEqual([true, 1]);
});

it('takes a double tap for one order, and a late answer for its own', async () => {
  const answers: ((errCode: number) => void)[] = [];
  const { buy, orders, storedOrders } = await shop(
    () => new Promise((resolve) => answers.push((errCode) => resolve({ errCode }))),
  );
  const [first, second] = [buy(), buy()];
  expect(await second).toBe(false);
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  void buy();
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[0]!(-2);
  expect(await first).toBe(false);
  expect([orders(), storedOrders()]).toEqual([2, expect.stringContaining('no-2')]);
});

it('sells nothing twice to whoever left the payment while it still went through', async () => {
  const { buy, paid, orders } = await shop(async () => ({ errCode: -2 }));
  expect(await buy()).toBe(false);
  expect(await buy()).toBe(false);
  paid.add('no-2');
  expect([await buy(), orders()]).toEqual([true, 2]);
});

it('sells again what somebody left unpaid, once that order has expired', async () => {
  const { buy, paid, expired, orders } = await shop(async () => ({ errCode: -2 }));
  expect(await buy()).toBe(false);
  expired.add('no-1');
  expect([await buy(), orders()]).toEqual([false, 2]);
  paid.add('no-2');
  expect([await buy(), orders()]).toEqual([true, 2]);
});
