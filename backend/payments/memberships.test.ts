/*
 * Tests through the API what a membership gives, when it ends, and how privacy settings depend on
 * it. Time passes by raising `clockOffset`, which moves the backend's clock, so nothing has to
 * wait. A purchase sets up the membership, the clock jumps past its end, and the same requests are
 * then repeated to compare the answers. The last test covers partial updates of settings, which
 * need no membership.
 */
import { type Client, Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Setting, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { DAY, MINUTE } from '../clock';
import { dateText } from '../formatting';
import type { TestUser } from '../testBackend';
import { ONE_MONTH, TestShop, THREE_MONTHS } from './testShop';

let server: TestShop;
// Each test starts its own server, so purchases and a shifted clock don't carry over to the next
// test.
beforeEach(async () => {
  server = await TestShop.start();
});
afterEach(() => server.end());

const membershipOf = (token: string) => server.client(Product, token).getMemberInfo({});

describe('a membership', () => {
  test('gives the user a VIP level and Sparks, the app’s currency', async () => {
    const { token } = server.createUser();
    await server.buy(token, THREE_MONTHS);
    expect(await membershipOf(token)).toMatchObject({ valid: true, vipLevel: 2 });
    expect((await server.client(User, token).getProfile({})).vipLevel).toBe(2);
    expect(await server.sparksOf(token)).toBe(42);
  });

  test('removes the VIP level when it ends', async () => {
    const { token } = server.createUser();
    await server.buy(token, THREE_MONTHS);
    // Three calendar months have at most 92 days. With the rest of the last day added, 95 days are
    // surely past the end.
    server.clockOffset += 95 * DAY;
    expect((await membershipOf(token)).valid).toBe(false);
    expect((await server.client(User, token).getProfile({})).vipLevel).toBe(0);
  });

  test('is valid until the end of the expiry date that the app shows', async () => {
    const { token } = server.createUser();
    // Moves the clock by the difference between the wanted and the current time. A time without a
    // zone is parsed as local time, which is also what `setHours` uses when the membership's end
    // is calculated.
    const setTime = (time: string) => {
      server.clockOffset += Date.parse(time) - server.backend.now();
    };
    // Tomorrow at 00:01 is always ahead, so the clock moves forward. Buying this early in the day
    // matters: without the extension to the end of the day, the membership would end at 00:01 on
    // its last day and fail the check at 23:58.
    setTime(`${dateText(server.backend.now() + DAY)}T00:01`);
    await server.buy(token, ONE_MONTH);

    const { expireTime } = await membershipOf(token);
    setTime(`${expireTime}T23:58`);
    expect((await membershipOf(token)).valid).toBe(true);
    // The clock moves from 23:58 to 00:00 of the next day, just past the end at 23:59:59.999.
    server.clockOffset += 2 * MINUTE;
    expect((await membershipOf(token)).valid).toBe(false);
  });
});

describe('privacy settings that need a membership', () => {
  test('can’t be turned on without a membership', async () => {
    const { token } = server.createUser();
    await expect(
      server.client(UserSetting, token).updateUserSetting({ hiddenOnline: true }),
    ).rejects.toMatchObject({ code: Code.PermissionDenied });
  });

  describe('that a member has turned on', () => {
    let member: TestUser;
    let settings: Client<typeof UserSetting>;
    let privacy: Client<typeof Setting>;
    beforeEach(async () => {
      member = server.createUser();
      settings = server.client(UserSetting, member.token);
      privacy = server.client(Setting, member.token);
      await server.buy(member.token, ONE_MONTH);
      await settings.updateUserSetting({ hiddenOnline: true, hiddenLocation: true });
      await privacy.updateUserPrivacySetting({ StealthMode: true });
    });

    /** Lets the member visit another user in the same city. Returns what the other user then sees. */
    async function seenAfterVisit() {
      // A new host for each call keeps earlier visits out of the visitor list that is read below.
      const host = server.createUser();
      const { users, now } = server.backend;
      // Both users get a current position in the same place, so a missing distance can only come
      // from the privacy setting.
      for (const { id } of [member, host]) users.setPresence(id, now(), { lat: 31.2, lng: 121.4 });
      await server.client(User, member.token).getHomepage({ sourceId: host.id });
      const profile = await server.client(User, host.token).getHomepage({ sourceId: member.id });
      const [visitor] = (await server.client(Visit, host.token).getVisitorList({})).list;
      return {
        hiddenOnline: profile.hiddenOnline,
        hasDistance: profile.distance !== '',
        visitorId: visitor?.userId,
      };
    }

    test('have no effect after the membership has ended', async () => {
      // The visit is still listed, but with user ID 0 in place of the member's.
      expect(await seenAfterVisit()).toEqual({ hiddenOnline: true, hasDistance: false, visitorId: 0 });
      // One month has at most 31 days, so the membership is over after 40.
      server.clockOffset += 40 * DAY;
      expect(await seenAfterVisit()).toEqual({
        hiddenOnline: false,
        hasDistance: true,
        visitorId: member.id,
      });
    });

    test('appear as turned off until the user buys another membership', async () => {
      server.clockOffset += 40 * DAY;
      expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: false, hiddenLocation: false });
      expect((await privacy.getUserPrivacySetting({})).StealthMode).toBe(false);
      // The settings aren't sent again after this purchase. They must have stayed stored while
      // they appeared as turned off.
      await server.buy(member.token, ONE_MONTH);
      expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: true, hiddenLocation: true });
      expect((await privacy.getUserPrivacySetting({})).StealthMode).toBe(true);
    });
  });
});

test('changing one notification setting doesn’t change the other settings', async () => {
  const settings = server.client(UserSetting, server.createUser().token);
  await settings.updateUserSetting({ pushFollow: false });
  // This request leaves out `pushFollow`. If missing fields were saved as false or reset to their
  // defaults, the check below would fail for `pushReply` or `pushFollow`.
  await settings.updateUserSetting({ pushLike: false });
  expect(await settings.getUserSetting({})).toMatchObject({
    pushFollow: false,
    pushLike: false,
    pushReply: true,
  });
});
