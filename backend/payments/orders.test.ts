/*
 * Tests orders from their creation to the delivery, and the limits of the offer for new users.
 * `order` returns a `pay` function that reports an HTTP status, so a test can change the clock,
 * fail a delivery or place a second order between ordering and paying. The results are then read
 * through the API. Prices are compared with the lists that the app itself uses.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Ali, Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { packages } from '@/paid/sparks/CoinCenterController';
import { newcomerPlan, regularPlans } from '@/paid/vip/plans';
import { DAY, MINUTE } from '../clock';
import { NEW_USER_OFFER } from './products';
import { ONE_MONTH, TestShop } from './testShop';

let server: TestShop;
beforeEach(async () => {
  server = await TestShop.start();
});
afterEach(() => server.end());

describe('an order', () => {
  test('isn’t marked as paid until the payment has arrived', async () => {
    const { token } = server.createUser();
    // `orderNum` is declared on the next line. That works because the function is called only
    // after the order exists.
    const isPaid = async () => (await server.client(Wechat, token).query({ orderNum })).isPaid;
    const { orderNum, pay } = await server.order(token, 'quon_coin_1');
    expect(await isPaid()).toBe(false);
    await pay();
    expect(await isPaid()).toBe(true);
  });

  test('is delivered once, even if the payment service reports the payment twice', async () => {
    const { token } = server.createUser();
    const { pay } = await server.order(token, 'quon_coin_49');
    // The second call finds `paidAt` set and returns early, so it succeeds without adding another
    // 49 Sparks.
    expect([await pay(), await pay()]).toEqual([200, 200]);
    expect(await server.sparksOf(token)).toBe(49);
  });

  test('is delivered only once if the buyer pays again after a part of the delivery has failed', async () => {
    const { token } = server.createUser();
    const { pay } = await server.order(token, ONE_MONTH);
    // Keeps one expected error message out of the test output.
    vi.spyOn(console, 'error').mockImplementationOnce(() => {});
    // A membership comes with Sparks, which are delivered last.
    vi.spyOn(server.backend.balances, 'change').mockImplementationOnce(() => {
      throw new Error('no space left on device');
    });
    const getMembership = () => server.client(Product, token).getMemberInfo({});
    expect(await pay()).toBe(500);
    // The membership was extended before the Sparks failed, so this shows that the transaction has
    // undone it.
    expect((await getMembership()).valid).toBe(false);

    expect(await pay()).toBe(200);
    expect(await server.sparksOf(token)).toBe(12);
    // One month ends within 40 days. If the failed attempt had left its month behind, the second
    // one would have been added to it, and the membership would still be valid.
    server.clockOffset += 40 * DAY;
    expect((await getMembership()).valid).toBe(false);
  });

  test('isn’t visible to other users', async () => {
    const buyer = server.createUser();
    const stranger = server.createUser();
    const { orderNum, pay } = await server.order(buyer.token, 'quon_coin_1');
    // The order has to be paid, or the answer would be false for the buyer too.
    await pay();
    expect((await server.client(Ali, stranger.token).query({ orderNum })).isPaid).toBe(false);
  });

  test('for an unknown product is rejected', async () => {
    const { token } = server.createUser();
    await expect(server.order(token, 'quon_coin_9999')).rejects.toMatchObject({ code: Code.InvalidArgument });
  });

  // The products and prices come from the app's code, so a price that is changed on just one side
  // fails here.
  test.each([newcomerPlan, ...regularPlans, ...packages])(
    'for $product costs the price that the app shows',
    async ({ product, price }) => {
      const { token } = server.createUser();
      const { orderInfo } = await server.client(Ali, token).appPay({ productIdentity: product });
      const body = JSON.stringify({ orderInfo });
      const response = await fetch(`${server.web}/sdk/bill`, { method: 'POST', body });
      expect(await response.json()).toMatchObject({ price });
    },
  );
});

describe('the special membership offer for new users', () => {
  const offersFor = async (token: string) => {
    const { list } = await server.client(Product, token).getActivityList({});
    return list.map(({ productIdentity }) => productIdentity);
  };
  // The offer must be missing from the list and also be refused when it is ordered directly.
  const expectNoOffer = async (token: string) => {
    expect(await offersFor(token)).toEqual([]);
    await expect(server.order(token, NEW_USER_OFFER)).rejects.toMatchObject({
      code: Code.FailedPrecondition,
    });
  };

  test('ends a week after the user registers', async () => {
    const { token } = server.createUser();
    expect(await offersFor(token)).toEqual([NEW_USER_OFFER]);
    server.clockOffset += 8 * DAY;
    await expectNoOffer(token);
  });

  test('can still be paid for after it has ended if the user ordered in time', async () => {
    const { token } = server.createUser();
    // At the time of the order, one minute of the offer is left. The payment comes one minute
    // after its end, but `confirmPayment` checks the offer as of the order's time, so it still
    // passes.
    server.clockOffset += 7 * DAY - MINUTE;
    const { pay } = await server.order(token, NEW_USER_OFFER);
    server.clockOffset += 2 * MINUTE;
    expect(await pay()).toBe(200);
  });

  test('isn’t used up by a purchase of Sparks, the app’s currency', async () => {
    const { token } = server.createUser();
    // This is a paid order, but its product has no membership, so it doesn't count against the
    // offer.
    await server.buy(token, 'quon_coin_1');
    expect(await offersFor(token)).toEqual([NEW_USER_OFFER]);
  });

  test('can be bought only once', async () => {
    const { token } = server.createUser();
    await server.buy(token, NEW_USER_OFFER);
    await expectNoOffer(token);
  });

  test('can’t be bought again with a new account for the same phone number', async () => {
    const phone = '13912340001';
    const { token } = server.createUser({ phone });
    await server.buy(token, NEW_USER_OFFER);
    await server.client(User, token).deregister({});
    // The new account has no orders of its own. The earlier purchase is found by the hash of the
    // phone number, which is stored with the order.
    await expectNoOffer(server.createUser({ phone }).token);
  });

  test('can be paid for only once, even if the user has placed two orders', async () => {
    const { token } = server.createUser();
    // Both orders are accepted because unpaid orders don't use up the offer. The check is repeated
    // on payment, where the second order fails.
    const orders = [await server.order(token, NEW_USER_OFFER), await server.order(token, NEW_USER_OFFER)];
    expect(await orders[0]!.pay()).toBe(200);
    expect(await orders[1]!.pay()).toBe(409);
  });
});
