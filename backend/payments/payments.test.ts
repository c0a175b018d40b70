import { Code } from '@connectrpc/connect';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Ali, Wechat } from '@/api/schema/gen/pay/v1/pay_pb';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { Call, CallDuration, Setting, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { packages } from '@/paid/sparks/CoinCenterController';
import { newcomerPlan, plans } from '@/paid/vip/plans';
import { hour, minute } from '../clock';
import { dateText } from '../formatting';
import { TestBackend } from '../testBackend';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

/** Buys a product like the app: creates an order, pays with the SDK, and checks the payment. */
async function buy(token: string, productIdentity: string): Promise<boolean> {
  const { orderNum, orderInfo } = await server.client(Wechat, token).appPay({ productIdentity });
  expect((await server.client(Wechat, token).query({ orderNum })).isPaid).toBe(false);
  const body = JSON.stringify({ prepayId: orderInfo!.prepayId });
  // The payment service may report a payment twice.
  for (let n = 0; n < 2; n++)
    expect((await fetch(`${server.web}/sdk/pay`, { method: 'POST', body })).status).toBe(200);
  return (await server.client(Wechat, token).query({ orderNum })).isPaid;
}

test('a paid product is delivered once, and a membership ends after its time', async () => {
  const { token } = server.createUser();
  const product = server.client(Product, token);
  expect(await buy(token, 'quon_coin_49')).toBe(true);
  expect((await product.getCoin({})).coin).toBe(49);
  expect(await buy(token, 'Quon_vip_auto_2')).toBe(true);
  expect(await product.getMemberInfo({})).toMatchObject({ valid: true, vipLevel: 2 });
  expect((await product.getCoin({})).coin).toBe(91);
  expect((await server.client(User, token).getProfile({})).vipLevel).toBe(2);
  server.clockOffset += 95 * 24 * hour;
  expect((await product.getMemberInfo({})).valid).toBe(false);
  expect((await server.client(User, token).getProfile({})).vipLevel).toBe(0);

  const other = server.createUser();
  const { orderNum } = await server.client(Ali, token).appPay({ productIdentity: 'quon_coin_1' });
  expect((await server.client(Ali, other.token).query({ orderNum })).isPaid).toBe(false);
  await expect(server.client(Ali, token).appPay({ productIdentity: 'quon_coin_free' })).rejects.toThrow();
});

test('the payment service charges the price that the app shows', async () => {
  const { token } = server.createUser();
  for (const { product, price } of [newcomerPlan, ...plans, ...packages]) {
    const { orderInfo } = await server.client(Ali, token).appPay({ productIdentity: product });
    const body = JSON.stringify({ orderInfo });
    const response = await fetch(`${server.web}/sdk/bill`, { method: 'POST', body });
    expect(await response.json(), product).toMatchObject({ price });
  }
});

test('a membership lasts until the end of the day that the app shows', async () => {
  const { token } = server.createUser();
  const setTime = (time: string) => {
    server.clockOffset += Date.parse(time) - server.backend.now();
  };
  const isMember = async () => (await server.client(Product, token).getMemberInfo({})).valid;
  setTime(`${dateText(server.backend.now() + 24 * hour)}T00:01`);
  await buy(token, 'Quon_vip_auto_1');
  const { expireTime } = await server.client(Product, token).getMemberInfo({});
  setTime(`${expireTime}T23:58`);
  expect(await isMember()).toBe(true);
  server.clockOffset += 2 * minute;
  expect(await isMember()).toBe(false);
});

test('only existing products can be ordered', async () => {
  const { token } = server.createUser();
  await expect(buy(token, 'quon_coin_9999')).rejects.toMatchObject({ code: Code.InvalidArgument });
});

test('the offer for new users can be bought once, in the first week after the registration', async () => {
  const old = server.createUser({ registeredAt: server.backend.now() - 8 * 24 * hour });
  expect((await server.client(Product, old.token).getActivityList({})).list).toEqual([]);
  await expect(buy(old.token, 'Quon_vip_disc_1')).rejects.toMatchObject({ code: Code.FailedPrecondition });
  const { id, token } = server.createUser();
  // Buying Sparks doesn't count as a membership.
  await buy(token, 'quon_coin_1');
  const [offer] = (await server.client(Product, token).getActivityList({})).list;
  expect(offer).toMatchObject({ productIdentity: 'Quon_vip_disc_1', hasPurchased: false });
  await buy(token, 'Quon_vip_disc_1');
  expect((await server.client(Product, token).getActivityList({})).list).toEqual([]);
  await expect(buy(token, 'Quon_vip_disc_1')).rejects.toMatchObject({ code: Code.FailedPrecondition });
  // Users can't get the offer again by deleting their account.
  const { phone } = server.backend.users.get(id)!;
  await server.client(User, token).deregister({});
  const again = server.createUser({ phone });
  expect((await server.client(Product, again.token).getActivityList({})).list).toEqual([]);
  await expect(buy(again.token, 'Quon_vip_disc_1')).rejects.toMatchObject({ code: Code.FailedPrecondition });
});

test('users can’t exceed the limit of a product by paying several open orders', async () => {
  const { token } = server.createUser();
  const order = async (productIdentity: string) => {
    const { orderInfo } = await server.client(Wechat, token).appPay({ productIdentity });
    const body = JSON.stringify({ prepayId: orderInfo!.prepayId });
    return async () => (await fetch(`${server.web}/sdk/pay`, { method: 'POST', body })).status;
  };
  const offers = [await order('Quon_vip_disc_1'), await order('Quon_vip_disc_1')];
  const pins = [];
  for (let n = 0; n < 7; n++) pins.push(await order('quon_shadow'));
  const answers = [];
  for (const pay of [...offers, ...pins]) answers.push(await pay());
  expect(answers).toEqual([200, 409, 200, 200, 200, 200, 200, 409, 409]);
  expect((await server.client(Product, token).getShadowList({})).list).toHaveLength(5);
});

test('settings for members work only during a membership', async () => {
  const { id, token } = server.createUser();
  const stranger = server.createUser();
  const settings = server.client(UserSetting, token);
  await expect(settings.updateUserSetting({ hiddenOnline: true })).rejects.toMatchObject({
    code: Code.PermissionDenied,
  });
  await buy(token, 'Quon_vip_auto_1');
  await settings.updateUserSetting({ hiddenOnline: true });
  await settings.updateUserSetting({ pushLike: false });
  expect(await settings.getUserSetting({})).toMatchObject({
    hiddenOnline: true,
    pushLike: false,
    pushReply: true,
  });
  await settings.updateUserSetting({ hiddenLocation: true });
  const sns = server.client(Setting, token);
  await sns.updateUserPrivacySetting({ StealthMode: true });
  const seen = async () => {
    server.backend.users.setPresence(id, server.backend.now(), { lat: 31.2, lng: 121.4 });
    await server.client(User, token).getHomepage({ sourceId: stranger.id });
    const here = server.client(User, stranger.token, { 'x-lat': '31.2', 'x-lng': '121.4' });
    const { hiddenOnline, distance } = await here.getHomepage({ sourceId: id });
    const [visitor] = (await server.client(Visit, stranger.token).getVisitorList({})).list;
    return { hiddenOnline, distance: distance !== '', visitor: visitor?.userId };
  };
  expect(await seen()).toEqual({ hiddenOnline: true, distance: false, visitor: 0 });
  server.clockOffset += 40 * 24 * hour;
  expect(await seen()).toEqual({ hiddenOnline: false, distance: true, visitor: id });
  expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: false, hiddenLocation: false });
  expect((await sns.getUserPrivacySetting({})).StealthMode).toBe(false);
  await buy(token, 'Quon_vip_auto_1');
  expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: true, hiddenLocation: true });
});

test('a pin shows its owner in another place on the map, and nobody can buy more than five', async () => {
  const owner = server.createUser();
  const viewer = server.createUser();
  for (let n = 0; n < 5; n++) await buy(owner.token, 'quon_shadow');
  await expect(buy(owner.token, 'quon_shadow')).rejects.toThrow();
  const product = server.client(Product, owner.token);
  const { list } = await product.getShadowList({});
  expect(list).toHaveLength(5);
  const { shadowNumber } = list[2]!;
  const reykjavik = { latMin: 64, latMax: 64.3, lngMin: -22.2, lngMax: -21.6 };
  const seen = async () => (await server.client(Search, viewer.token).queryMapHome(reykjavik)).userList;
  await product.updateShadowLocation({ shadowNumber, latitude: 64.14, longitude: -21.94 });
  expect(await seen()).toEqual([]);
  await product.updateShadowValid({ shadowNumber, valid: true });
  expect(await seen()).toEqual([expect.objectContaining({ userId: owner.id, shadowNumber, lat: 64.14 })]);
  // Users near the pin find its owner in their list, with the distance to the pin.
  const here = { lat: 64.15, lng: -21.94, page: 1, pageSize: 30 };
  server.backend.users.setPresence(owner.id, Date.now(), { lat: 1, lng: 1 });
  const [nearest] = (await server.client(Search, viewer.token).queryNearbyUser(here)).list;
  expect(nearest).toMatchObject({ userId: owner.id, distance: '1.1km', shadowNumber });
  await expect(
    server.client(Product, viewer.token).updateShadowValid({ shadowNumber, valid: false }),
  ).rejects.toThrow();
  // The same area, after scrolling the map once around the world.
  const turned = { ...reykjavik, lngMin: reykjavik.lngMin + 360, lngMax: reykjavik.lngMax + 360 };
  expect((await server.client(Search, viewer.token).queryMapHome(turned)).userList).toHaveLength(1);
});

test('a 24-hour Sparkle is highlighted, whether or not its owner is a member', async () => {
  const [member, other, viewer] = [server.createUser(), server.createUser(), server.createUser()];
  server.backend.memberships.extend(member.id, 1, 1, '');
  for (const { id } of [member, other]) server.backend.balances.change(id, 18, { zh: '', en: '' });
  await server.client(Call, member.token).startCall({ type: CallDuration.TwoHours, bizId: 'a' });
  await server.client(Call, other.token).startCall({ type: CallDuration.TwentyFourHours, bizId: 'b' });
  const { list } = await server.client(Search, viewer.token).getCallingTop5({});
  const highlighted = list.filter(({ isHighlighted }) => isHighlighted).map(({ userId }) => userId);
  expect(highlighted).toEqual([other.id]);
});

test('a Sparkle is charged once, counts its views, and ends', async () => {
  const { id, token } = server.createUser();
  const call = server.client(Call, token);
  const start = { type: CallDuration.HalfHour, bizId: `${id}_1` };
  await expect(call.startCall(start)).rejects.toMatchObject({ rawMessage: '扣费失败' });
  await buy(token, 'quon_coin_6');
  await call.startCall(start);
  await call.startCall(start);
  await expect(call.startCall({ ...start, bizId: `${id}_2` })).rejects.toThrow();
  expect((await server.client(Product, token).getCoin({})).coin).toBe(4);
  const [visitor, viewer] = [server.createUser(), server.createUser()];
  await server.client(User, visitor.token).getHomepage({ sourceId: id });
  for (const { token } of [visitor, viewer, viewer])
    await server.client(Search, token).getCallingList({ page: 1, pageSize: 30 });
  const { callId, hasCalling } = await call.getCallInfoByUser({});
  expect(hasCalling).toBe(true);
  server.clockOffset += hour;
  expect((await call.getCallInfoByUser({})).hasCalling).toBe(false);
  const result = () => call.getCallResult({ callId });
  expect(await result()).toMatchObject({ homepageViews: 1, profileViews: 2 });
  // Later visits don't change the result.
  await server.client(User, visitor.token).getHomepage({ sourceId: id });
  await server.client(User, visitor.token).getHomepage({ sourceId: id });
  expect(await result()).toMatchObject({ homepageViews: 1, profileViews: 2 });
});

test('the result of a Sparkle tells how much it has multiplied the number of visitors', async () => {
  const { id, token } = server.createUser();
  server.backend.balances.change(id, 2, { zh: '', en: '' });
  const call = server.client(Call, token);
  await call.startCall({ type: CallDuration.HalfHour, bizId: 'a' });
  const { callId } = await call.getCallInfoByUser({});
  const multiple = async () => (await call.getCallResult({ callId })).multiple;
  expect(await multiple()).toBe(1);
  const visitors = Array.from({ length: 6 }, () => server.createUser());
  for (const visitor of visitors.slice(2))
    await server.client(Search, visitor.token).getCallingList({ page: 1, pageSize: 30 });
  for (const visitor of visitors) await server.client(User, visitor.token).getHomepage({ sourceId: id });
  expect(await multiple()).toBe(3);
});
