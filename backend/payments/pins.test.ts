/*
 * Tests pins from purchase to display, through the same API calls that the app makes. Each test
 * gets its own TestShop, which is ended afterwards. Most tests call `placePin` to buy, move and
 * turn on a pin, and then look at the result as a different user, because a pin matters only for
 * what others see. The last two tests cover the limit on pins, at the order and at the payment.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { PIN, TestShop } from './testShop';

let server: TestShop;
beforeEach(async () => {
  server = await TestShop.start();
});
afterEach(() => server.end());

describe('a pin (a marker that shows a user at another place on the map)', () => {
  const reykjavik = { lat: 64.14, lng: -21.94 };
  const area = { latMin: 64, latMax: 64.3, lngMin: -22.2, lngMax: -21.6 };

  /** Buys a pin, places it in Reykjavik and turns it on. */
  async function placePin(token: string): Promise<number> {
    // A new pin is turned off and lies at 0, 0, so both updates below are needed before it can
    // appear in Reykjavik.
    await server.buy(token, PIN);
    const product = server.client(Product, token);
    // The list starts with the oldest pin, so this finds the new one only if the user had none
    // before.
    const { shadowNumber } = (await product.getShadowList({})).list[0]!;
    await product.updateShadowLocation({
      shadowNumber,
      latitude: reykjavik.lat,
      longitude: reykjavik.lng,
    });
    await product.updateShadowValid({ shadowNumber, valid: true });
    return shadowNumber;
  }

  // Each call searches as a newly created user, so the owner is never the one who looks.
  const usersOnMap = async (visibleArea = area) =>
    (await server.client(Search, server.createUser().token).queryMapHome(visibleArea)).userList;

  test('is visible to others until its owner hides it', async () => {
    const { id, token } = server.createUser();
    const shadowNumber = await placePin(token);
    expect(await usersOnMap()).toEqual([
      expect.objectContaining({ userId: id, shadowNumber, lat: reykjavik.lat }),
    ]);
    await server.client(Product, token).updateShadowValid({ shadowNumber, valid: false });
    expect(await usersOnMap()).toEqual([]);
  });

  test('is still visible after the map was scrolled once around the world', async () => {
    await placePin(server.createUser().token);
    // The longitudes become 337.8 to 338.4 while the pin stays at -21.94, so it's found only if
    // the search treats longitudes 360 degrees apart as equal.
    const sameArea = { ...area, lngMin: area.lngMin + 360, lngMax: area.lngMax + 360 };
    expect(await usersOnMap(sameArea)).toHaveLength(1);
  });

  test('adds its owner to the “nearby” list of users who are close to the pin', async () => {
    const owner = server.createUser();
    const shadowNumber = await placePin(owner.token);
    // Puts the owner far from Iceland, so that only the pin can explain a match.
    server.backend.users.setPresence(owner.id, Date.now(), { lat: 1, lng: 1 });
    const { list } = await server
      .client(Search, server.createUser().token)
      .queryNearbyUser({ lat: 64.15, lng: -21.94, page: 1, pageSize: 30 });
    // The pin is 0.01 degrees of latitude from the searched point, which is about 1.1 km.
    expect(list[0]).toMatchObject({ userId: owner.id, distance: '1.1km', shadowNumber });
  });

  test('can’t be changed by others', async () => {
    const shadowNumber = await placePin(server.createUser().token);
    const stranger = server.client(Product, server.createUser().token);
    await expect(stranger.updateShadowValid({ shadowNumber, valid: false })).rejects.toMatchObject({
      code: Code.NotFound,
    });
  });

  test('can’t be ordered by a user who already has the maximum of five pins', async () => {
    const { token } = server.createUser();
    for (let n = 0; n < 5; n++) await server.buy(token, PIN);
    await expect(server.order(token, PIN)).rejects.toMatchObject({ code: Code.FailedPrecondition });
  });

  test('that is already ordered can’t be paid for once the buyer has the maximum of five pins', async () => {
    const { token } = server.createUser();
    const orders = [];
    // All six orders are placed before any is paid, so each passes the limit while the user still
    // has no pins.
    for (let n = 0; n < 6; n++) orders.push(await server.order(token, PIN));
    const statuses = [];
    // Pays one after the other, so that the sixth payment finds five pins and gets the 409.
    for (const { pay } of orders) statuses.push(await pay());
    expect(statuses).toEqual([200, 200, 200, 200, 200, 409]);
    expect((await server.client(Product, token).getShadowList({})).list).toHaveLength(5);
  });
});
