/*
 * Tests purchases through the API, from placing an order to using what was bought: memberships,
 * Sparks, pins on the map and Sparkles. A test usually creates a user, orders with WeChat, pays
 * through the web endpoint `/sdk/pay`, and reads the result as the app would. Raising
 * `clockOffset` lets offers, memberships and Sparkles run out without waiting. Some tests set
 * balances or positions directly in the backend, where a purchase or a request would only
 * distract.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Ali, Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { Call, CallDuration, Setting, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { packages } from '@/paid/sparks/CoinCenterController';
import { newcomerPlan, plans } from '@/paid/vip/plans';
import { DAY, HOUR, MINUTE } from '../clock';
import { dateText } from '../formatting';
import { TestBackend } from '../testBackend';
import { NEW_USER_OFFER } from './orders';

const ONE_MONTH = 'Quon_vip_auto_1';
const THREE_MONTHS = 'Quon_vip_auto_2';
const PIN = 'quon_shadow';

let server: TestBackend;
// Each test starts its own backend. Several tests rely on this, because they expect exact lists of
// the users on the map or move the clock by days.
beforeEach(async () => {
  server = await TestBackend.start();
});
afterEach(() => server.end());

/** Orders a product with WeChat, and returns the order's number and a function that pays it like the SDK. */
async function order(token: string, productIdentity: string) {
  const { orderNum, orderInfo } = await server.client(Wechat, token).appPay({ productIdentity });
  // `prepayId` contains the order number, so it's all that the endpoint needs to find the order.
  const body = JSON.stringify({ prepayId: orderInfo!.prepayId });
  // `fetch` doesn't reject on an HTTP error, so refused payments can be checked by their status.
  // The function can be called again to repeat a payment.
  const pay = async () => (await fetch(`${server.web}/sdk/pay`, { method: 'POST', body })).status;
  return { orderNum, pay };
}

async function buy(token: string, product: string): Promise<void> {
  const { pay } = await order(token, product);
  // Stops a test right here if its setup fails, rather than at a later check that would be harder
  // to understand.
  expect(await pay()).toBe(200);
}

const sparksOf = async (token: string) => (await server.client(Product, token).getCoin({})).coin;
const membershipOf = (token: string) => server.client(Product, token).getMemberInfo({});

describe('an order', () => {
  test('counts as paid only after the payment', async () => {
    const { token } = server.createUser();
    // Reads `orderNum` when it's called, which is after the declaration on the next line.
    const isPaid = async () => (await server.client(Wechat, token).query({ orderNum })).isPaid;
    const { orderNum, pay } = await order(token, 'quon_coin_1');
    expect(await isPaid()).toBe(false);
    await pay();
    expect(await isPaid()).toBe(true);
  });

  test('is delivered once, even if the payment service reports the payment twice', async () => {
    const { token } = server.createUser();
    const { pay } = await order(token, 'quon_coin_49');
    // The elements are evaluated in order, so the second payment starts after the first has been
    // answered. Both succeed, but only the first one delivers.
    expect([await pay(), await pay()]).toEqual([200, 200]);
    expect(await sparksOf(token)).toBe(49);
  });

  test('isn’t visible to other users', async () => {
    const buyer = server.createUser();
    const stranger = server.createUser();
    const { orderNum, pay } = await order(buyer.token, 'quon_coin_1');
    await pay();
    // The order was placed with WeChat, but both services look it up in the same `orders`. It's
    // also paid, so the answer is false only because the user is another one.
    expect((await server.client(Ali, stranger.token).query({ orderNum })).isPaid).toBe(false);
  });

  test('for an unknown product is rejected', async () => {
    const { token } = server.createUser();
    // The product is checked before the order is stored, so the request itself fails and there is
    // nothing to pay.
    await expect(order(token, 'quon_coin_9999')).rejects.toMatchObject({ code: Code.InvalidArgument });
  });

  // Runs once for each product that the app's own lists contain, so the app and the backend can't
  // drift apart in price.
  test.each([newcomerPlan, ...plans, ...packages])(
    'for $product costs the price that the app shows',
    async ({ product, price }) => {
      const { token } = server.createUser();
      const { orderInfo } = await server.client(Ali, token).appPay({ productIdentity: product });
      // The endpoint gets the text that was made for the SDK and has to find the order number in
      // it.
      const body = JSON.stringify({ orderInfo });
      const response = await fetch(`${server.web}/sdk/bill`, { method: 'POST', body });
      expect(await response.json()).toMatchObject({ price });
    },
  );
});

describe('a membership', () => {
  test('comes with Sparks, the app’s currency, and a VIP level', async () => {
    const { token } = server.createUser();
    await buy(token, THREE_MONTHS);
    expect(await membershipOf(token)).toMatchObject({ valid: true, vipLevel: 2 });
    // The level is reported by two services, which have to agree.
    expect((await server.client(User, token).getProfile({})).vipLevel).toBe(2);
    expect(await sparksOf(token)).toBe(42);
  });

  test('ends together with its VIP level', async () => {
    const { token } = server.createUser();
    await buy(token, THREE_MONTHS);
    // More than three calendar months, which have at most 92 days, plus the rest of the last day.
    server.clockOffset += 95 * DAY;
    expect((await membershipOf(token)).valid).toBe(false);
    expect((await server.client(User, token).getProfile({})).vipLevel).toBe(0);
  });

  test('lasts until the end of the day that the app shows as its last one', async () => {
    const { token } = server.createUser();
    // Sets the clock to a local time by adding the difference to the current offset.
    const setTime = (time: string) => {
      server.clockOffset += Date.parse(time) - server.backend.now();
    };
    // A purchase just after midnight is the revealing case. If the membership ended at the time of
    // day at which it was bought, it would be over at 00:01 on the date shown.
    setTime(`${dateText(server.backend.now() + DAY)}T00:01`);
    await buy(token, ONE_MONTH);

    const { expireTime } = await membershipOf(token);
    setTime(`${expireTime}T23:58`);
    expect((await membershipOf(token)).valid).toBe(true);
    // From 23:58 to midnight. The membership ends one millisecond before that, at 23:59:59.999.
    server.clockOffset += 2 * MINUTE;
    expect((await membershipOf(token)).valid).toBe(false);
  });
});

describe('the special membership offer for new users', () => {
  const offersFor = async (token: string) => {
    const { list } = await server.client(Product, token).getActivityList({});
    return list.map(({ productIdentity }) => productIdentity);
  };
  // Checks the list and the order separately, because hiding the offer wouldn't stop a request
  // that names it.
  const expectNoOffer = async (token: string) => {
    expect(await offersFor(token)).toEqual([]);
    await expect(order(token, NEW_USER_OFFER)).rejects.toMatchObject({ code: Code.FailedPrecondition });
  };

  test('ends a week after the registration', async () => {
    const { token } = server.createUser();
    expect(await offersFor(token)).toEqual([NEW_USER_OFFER]);
    // The offer lasts 7 days from the registration, so it ended a day ago.
    server.clockOffset += 8 * DAY;
    await expectNoOffer(token);
  });

  test('stays available after the user has bought Sparks', async () => {
    const { token } = server.createUser();
    // Only paid orders of products with a membership use up the offer.
    await buy(token, 'quon_coin_1');
    expect(await offersFor(token)).toEqual([NEW_USER_OFFER]);
  });

  test('can be bought only once', async () => {
    const { token } = server.createUser();
    await buy(token, NEW_USER_OFFER);
    await expectNoOffer(token);
  });

  test('can’t be bought again with a new account for the same phone number', async () => {
    const phone = '13912340001';
    const { token } = server.createUser({ phone });
    await buy(token, NEW_USER_OFFER);
    // Deleting the account doesn't free the offer. Orders keep a hash of the buyer's phone number,
    // and the new account has the same number and so the same hash.
    await server.client(User, token).deregister({});
    await expectNoOffer(server.createUser({ phone }).token);
  });

  test('can’t be bought twice by ordering it twice before paying', async () => {
    const { token } = server.createUser();
    // Both orders must exist before the first payment, since ordering again after it would already
    // be refused.
    const orders = [await order(token, NEW_USER_OFFER), await order(token, NEW_USER_OFFER)];
    expect(await orders[0]!.pay()).toBe(200);
    // `confirmPayment` repeats the check, and the first order is paid by now.
    expect(await orders[1]!.pay()).toBe(409);
  });
});

describe('privacy settings that need a membership', () => {
  test('can’t be turned on without one', async () => {
    const { token } = server.createUser();
    await expect(
      server.client(UserSetting, token).updateUserSetting({ hiddenOnline: true }),
    ).rejects.toMatchObject({ code: Code.PermissionDenied });
  });

  // The steps build on each other: the settings are turned on during the first membership, lose
  // their effect when it ends, and are back after the second purchase without being sent again.
  test('have no effect after it has ended, and return with the next one', async () => {
    const { id, token } = server.createUser();
    const settings = server.client(UserSetting, token);
    const privacy = server.client(Setting, token);
    await buy(token, ONE_MONTH);
    await settings.updateUserSetting({ hiddenOnline: true, hiddenLocation: true });
    await privacy.updateUserPrivacySetting({ StealthMode: true });

    const shanghai = { lat: 31.2, lng: 121.4 };
    const host = server.createUser();
    /** What the host sees after a visit of the user. */
    const seenByHost = async () => {
      // Positions are set anew on each call, with the current time, because the clock moves by 40
      // days between the calls. Both users are in the same place, so a distance can be shown
      // unless it's hidden.
      server.backend.users.setPresence(id, server.backend.now(), shanghai);
      server.backend.users.setPresence(host.id, server.backend.now(), shanghai);
      // The visit has to come before the host reads the visitor list.
      await server.client(User, token).getHomepage({ sourceId: host.id });
      const profile = await server.client(User, host.token).getHomepage({ sourceId: id });
      const [visitor] = (await server.client(Visit, host.token).getVisitorList({})).list;
      return {
        hiddenOnline: profile.hiddenOnline,
        hasDistance: profile.distance !== '',
        visitorId: visitor?.userId,
      };
    };

    // User ID 0 means that the visit is listed without saying whose it was.
    expect(await seenByHost()).toEqual({ hiddenOnline: true, hasDistance: false, visitorId: 0 });

    server.clockOffset += 40 * DAY;
    expect(await seenByHost()).toEqual({ hiddenOnline: false, hasDistance: true, visitorId: id });
    // The owner sees the settings as turned off too, although they are still stored.
    expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: false, hiddenLocation: false });
    expect((await privacy.getUserPrivacySetting({})).StealthMode).toBe(false);

    await buy(token, ONE_MONTH);
    expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: true, hiddenLocation: true });
  });
});

test('changing one privacy setting leaves the others as they are', async () => {
  const settings = server.client(UserSetting, server.createUser().token);
  await settings.updateUserSetting({ pushFollow: false });
  // Sends only `pushLike`. The first change must survive this, and `pushReply`, which was never
  // sent, must keep its default.
  await settings.updateUserSetting({ pushLike: false });
  expect(await settings.getUserSetting({})).toMatchObject({
    pushFollow: false,
    pushLike: false,
    pushReply: true,
  });
});

describe('a pin on the map', () => {
  const reykjavik = { lat: 64.14, lng: -21.94 };
  // Encloses the position above: 64.14 is between 64 and 64.3, and -21.94 is between -22.2 and
  // -21.6.
  const area = { latMin: 64, latMax: 64.3, lngMin: -22.2, lngMax: -21.6 };

  /** Buys a pin, places it in Reykjavik and turns it on. */
  async function placePin(token: string): Promise<number> {
    await buy(token, PIN);
    const product = server.client(Product, token);
    // Expects a user without earlier pins, because it takes the first pin in the list for the new
    // one.
    const { shadowNumber } = (await product.getShadowList({})).list[0]!;
    await product.updateShadowLocation({
      shadowNumber,
      latitude: reykjavik.lat,
      longitude: reykjavik.lng,
    });
    // Placing a pin and turning it on are separate requests.
    await product.updateShadowValid({ shadowNumber, valid: true });
    return shadowNumber;
  }

  // A new user looks at the map each time, so the pin is seen by someone other than its owner.
  const usersOnMap = async (visibleArea = area) =>
    (await server.client(Search, server.createUser().token).queryMapHome(visibleArea)).userList;

  test('shows its owner at its position while it is turned on', async () => {
    const { id, token } = server.createUser();
    const shadowNumber = await placePin(token);
    // The list must have exactly one entry, so this also shows that the new user who is looking
    // isn't on the map.
    expect(await usersOnMap()).toEqual([
      expect.objectContaining({ userId: id, shadowNumber, lat: reykjavik.lat }),
    ]);
    await server.client(Product, token).updateShadowValid({ shadowNumber, valid: false });
    expect(await usersOnMap()).toEqual([]);
  });

  test('is still found when the user has scrolled the map once around the world', async () => {
    await placePin(server.createUser().token);
    // The area becomes 337.8 to 338.4 degrees, while the pin is still stored at -21.94. They match
    // only if longitudes are compared modulo 360: -21.94 + 360 = 338.06.
    const sameArea = { ...area, lngMin: area.lngMin + 360, lngMax: area.lngMax + 360 };
    expect(await usersOnMap(sameArea)).toHaveLength(1);
  });

  test('lists its owner among the users near it, with the distance to the pin', async () => {
    const owner = server.createUser();
    const shadowNumber = await placePin(owner.token);
    // The owner is thousands of kilometres away from the pin, so a short distance can't come from
    // the owner's own position.
    server.backend.users.setPresence(owner.id, Date.now(), { lat: 1, lng: 1 });
    const { list } = await server
      .client(Search, server.createUser().token)
      .queryNearbyUser({ lat: 64.15, lng: -21.94, page: 1, pageSize: 30 });
    // The search starts 0.01 degrees of latitude north of the pin. One degree is about 111 km,
    // which makes 1.1 km.
    expect(list[0]).toMatchObject({ userId: owner.id, distance: '1.1km', shadowNumber });
  });

  test('can’t be changed by others', async () => {
    // The pin exists and is turned on, so the error below comes from who is asking.
    const shadowNumber = await placePin(server.createUser().token);
    const stranger = server.client(Product, server.createUser().token);
    await expect(stranger.updateShadowValid({ shadowNumber, valid: false })).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });

  test('can’t be ordered by a user who already has five pins', async () => {
    const { token } = server.createUser();
    // Five is the limit, and pins are counted when they are delivered, so all of these have to be
    // paid for.
    for (let n = 0; n < 5; n++) await buy(token, PIN);
    await expect(order(token, PIN)).rejects.toMatchObject({ code: Code.FailedPrecondition });
  });

  test('isn’t delivered if the user has got a fifth pin since ordering it', async () => {
    const { token } = server.createUser();
    const orders = [];
    // All six orders are accepted because the user has no pins yet.
    for (let n = 0; n < 6; n++) orders.push(await order(token, PIN));
    const statuses = [];
    for (const { pay } of orders) statuses.push(await pay());
    // The limit is checked again on each payment. The user has 0 to 4 pins at the first five
    // payments, and 5 at the last one, which is refused.
    expect(statuses).toEqual([200, 200, 200, 200, 200, 409]);
    expect((await server.client(Product, token).getShadowList({})).list).toHaveLength(5);
  });
});

describe('a Sparkle (a paid boost of a user’s visibility)', () => {
  let id: number;
  let token: string;
  beforeEach(() => {
    ({ id, token } = server.createUser());
    // Adds Sparks without a purchase. Half an hour costs 2 of them, so 6 would pay for a second or
    // third Sparkle, and a wrong charge shows up in the balance.
    server.backend.balances.change(id, 6, { zh: '', en: '' });
  });

  // Calls without an argument send the same `bizId`, which makes them repetitions of one purchase.
  // Another ID makes a new purchase.
  const startSparkle = (purchaseId = 'first') =>
    server.client(Call, token).startCall({ type: CallDuration.HalfHour, bizId: purchaseId });

  const currentSparkle = () => server.client(Call, token).getCallInfoByUser({});

  const openSparkles = (viewer: { token: string }) =>
    server.client(Search, viewer.token).getCallingList({ page: 1, pageSize: 30 });

  const visitProfile = (visitor: { token: string }) =>
    server.client(User, visitor.token).getHomepage({ sourceId: id });

  test('can’t be started without enough Sparks', async () => {
    // The Sparks from `beforeEach` belong to another user, so this one can't pay.
    const poorUser = server.createUser();
    const start = server.client(Call, poorUser.token).startCall({ type: CallDuration.HalfHour, bizId: 'a' });
    // The app recognises this error by its text.
    await expect(start).rejects.toMatchObject({ rawMessage: '扣费失败' });
  });

  test('is paid for only once if the app repeats the request', async () => {
    await startSparkle();
    await startSparkle();
    // 6 - 2 = 4. A second charge would leave 2.
    expect(await sparksOf(token)).toBe(4);
  });

  test('can’t be started while another one is running', async () => {
    await startSparkle();
    // The new ID rules out a repetition, and the balance of 4 would be enough. The running Sparkle
    // is the only obstacle.
    await expect(startSparkle('second')).rejects.toMatchObject({ code: Code.FailedPrecondition });
    // The refused request must not cost anything.
    expect(await sparksOf(token)).toBe(4);
  });

  test('ends when its time is over', async () => {
    await startSparkle();
    expect((await currentSparkle()).hasCalling).toBe(true);
    // Twice as long as the Sparkle lasts.
    server.clockOffset += HOUR;
    expect((await currentSparkle()).hasCalling).toBe(false);
  });

  test('counts each viewer and each visitor once, until it ends', async () => {
    await startSparkle();
    // The ID is read while the Sparkle is running, because `getCallInfoByUser` no longer reports
    // it as running later. The result can still be requested with it after the end.
    const { callId } = await currentSparkle();
    const result = () => server.client(Call, token).getCallResult({ callId });
    const visitor = server.createUser();
    const viewer = server.createUser();

    await visitProfile(visitor);
    // The visitor opens the list once and the viewer twice. Two different people make 2 profile
    // views, and the one visit to the profile makes 1 homepage view.
    for (const user of [visitor, viewer, viewer]) await openSparkles(user);
    expect(await result()).toMatchObject({ homepageViews: 1, profileViews: 2 });

    server.clockOffset += HOUR;
    // After the end, neither a returning visitor nor a new one may change the counts.
    await visitProfile(visitor);
    await visitProfile(server.createUser());
    expect(await result()).toMatchObject({ homepageViews: 1, profileViews: 2 });
  });

  test('reports how many times more visitors its owner had than without it', async () => {
    await startSparkle();
    const { callId } = await currentSparkle();
    const multiple = async () => (await server.client(Call, token).getCallResult({ callId })).multiple;
    // Without any visitors there is nothing to compare, and the result is 1.
    expect(await multiple()).toBe(1);

    const visitors = Array.from({ length: 6 }, () => server.createUser());
    // Leaves out the first two visitors, who will come without having seen the Sparkle in the
    // list.
    const influencedVisitors = visitors.slice(2);
    // This has to happen before the visits, so that they can be attributed to the Sparkle.
    for (const visitor of influencedVisitors) await openSparkles(visitor);
    for (const visitor of visitors) await visitProfile(visitor);
    // Six visitors came in all, and two of them would have come anyway: 6 / 2 = 3.
    expect(await multiple()).toBe(3);
  });

  test('is highlighted in the list if it lasts a day, even if its owner isn’t a member', async () => {
    const member = server.createUser();
    const other = server.createUser();
    server.backend.memberships.extend(member.id, 1, 1, '');
    // Enough for either of the two Sparkles started below.
    for (const user of [member, other]) server.backend.balances.change(user.id, 18, { zh: '', en: '' });
    await server.client(Call, member.token).startCall({ type: CallDuration.TwoHours, bizId: 'a' });
    await server.client(Call, other.token).startCall({ type: CallDuration.TwentyFourHours, bizId: 'b' });

    const { list } = await server.client(Search, token).getCallingTop5({});
    const highlighted = list.filter(({ isHighlighted }) => isHighlighted);
    // Both Sparkles are running, so an exact match with one ID also shows that the two-hour one
    // isn't highlighted.
    expect(highlighted.map(({ userId }) => userId)).toEqual([other.id]);
  });
});
