import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { Setting, Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { User, UserSetting } from '@/api/schema/gen/user/v1/user_pb';
import { DAY, MINUTE } from '../clock';
import { dateText } from '../formatting';
import { ONE_MONTH, TestShop, THREE_MONTHS } from './testShop';

let server: TestShop;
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
    server.clockOffset += 95 * DAY;
    expect((await membershipOf(token)).valid).toBe(false);
    expect((await server.client(User, token).getProfile({})).vipLevel).toBe(0);
  });

  test('is valid until the end of the expiry date that the app shows', async () => {
    const { token } = server.createUser();
    const setTime = (time: string) => {
      server.clockOffset += Date.parse(time) - server.backend.now();
    };
    setTime(`${dateText(server.backend.now() + DAY)}T00:01`);
    await server.buy(token, ONE_MONTH);

    const { expireTime } = await membershipOf(token);
    setTime(`${expireTime}T23:58`);
    expect((await membershipOf(token)).valid).toBe(true);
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

  test('have no effect after the membership has ended', async () => {
    const { id, token } = server.createUser();
    const settings = server.client(UserSetting, token);
    const privacy = server.client(Setting, token);
    await server.buy(token, ONE_MONTH);
    await settings.updateUserSetting({ hiddenOnline: true, hiddenLocation: true });
    await privacy.updateUserPrivacySetting({ StealthMode: true });

    const shanghai = { lat: 31.2, lng: 121.4 };
    const host = server.createUser();
    /** What the host sees after a visit of the user. */
    const seenByHost = async () => {
      server.backend.users.setPresence(id, server.backend.now(), shanghai);
      server.backend.users.setPresence(host.id, server.backend.now(), shanghai);
      await server.client(User, token).getHomepage({ sourceId: host.id });
      const profile = await server.client(User, host.token).getHomepage({ sourceId: id });
      const [visitor] = (await server.client(Visit, host.token).getVisitorList({})).list;
      return {
        hiddenOnline: profile.hiddenOnline,
        hasDistance: profile.distance !== '',
        visitorId: visitor?.userId,
      };
    };

    expect(await seenByHost()).toEqual({ hiddenOnline: true, hasDistance: false, visitorId: 0 });

    server.clockOffset += 40 * DAY;
    expect(await seenByHost()).toEqual({ hiddenOnline: false, hasDistance: true, visitorId: id });
    expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: false, hiddenLocation: false });
    expect((await privacy.getUserPrivacySetting({})).StealthMode).toBe(false);

    await server.buy(token, ONE_MONTH);
    expect(await settings.getUserSetting({})).toMatchObject({ hiddenOnline: true, hiddenLocation: true });
  });
});

test('changing one notification setting doesn’t change the other settings', async () => {
  const settings = server.client(UserSetting, server.createUser().token);
  await settings.updateUserSetting({ pushFollow: false });
  await settings.updateUserSetting({ pushLike: false });
  expect(await settings.getUserSetting({})).toMatchObject({
    pushFollow: false,
    pushLike: false,
    pushReply: true,
  });
});
