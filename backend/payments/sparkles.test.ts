/*
 * Tests Sparkles through the API, from the charge to the reported results. Each test gets its own
 * server and a user with 6 Sparks, whose boost the helpers start, read and visit. Other users are
 * created where a test needs viewers, visitors or competing boosts. Time passes only by raising
 * `server.clockOffset`, so no test waits for a boost to end.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { Blacklist, Call, CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { HOUR } from '../clock';
import { TestShop } from './testShop';

let server: TestShop;
beforeEach(async () => {
  server = await TestShop.start();
});
afterEach(() => server.end());

describe('a Sparkle (a paid boost of a user’s visibility)', () => {
  let id: number;
  let token: string;
  beforeEach(() => {
    ({ id, token } = server.createUser());
    // Half an hour costs 2 Sparks, so 4 are left after one charge, and a wrong second charge would
    // show as 2.
    server.backend.balances.change(id, 6, { zh: '', en: '' });
  });

  // Calls without an argument share one purchase id and so count as repeats of the same request.
  // Another id makes it a new purchase.
  const startSparkle = (purchaseId = 'first') =>
    server.client(Call, token).startCall({ type: CallDuration.HalfHour, bizId: purchaseId });

  const currentSparkle = () => server.client(Call, token).getCallInfoByUser({});

  const openSparkles = (viewer: { token: string }) =>
    server.client(Search, viewer.token).getCallingList({ page: 1, pageSize: 30 });

  const visitProfile = (visitor: { token: string }) =>
    server.client(User, visitor.token).getHomepage({ sourceId: id });

  test('can’t be started without enough Sparks (the app’s currency)', async () => {
    const poorUser = server.createUser();
    // `rawMessage` is the text without the error code that Connect puts in front of `message`.
    const start = server.client(Call, poorUser.token).startCall({ type: CallDuration.HalfHour, bizId: 'a' });
    // The app identifies this error by its message.
    await expect(start).rejects.toMatchObject({ rawMessage: '扣费失败' });
  });

  test('is charged only once if the app repeats the request', async () => {
    await startSparkle();
    // Succeeds although the first Sparkle is still running, because `startCall` looks for a known
    // purchase id before it looks for a running boost.
    await startSparkle();
    expect(await server.sparksOf(token)).toBe(4);
  });

  test('isn’t charged if the server fails to start it', async () => {
    vi.spyOn(console, 'error').mockImplementationOnce(() => {});
    // `startCall` takes the Sparks before it calls `start`, so this error comes after the charge,
    // and only the rollback of the transaction can restore the balance to 6.
    vi.spyOn(server.backend.sparkles, 'start').mockImplementationOnce(() => {
      throw new Error('no space left on device');
    });
    await expect(startSparkle()).rejects.toMatchObject({ code: Code.Internal });
    expect(await server.sparksOf(token)).toBe(6);
  });

  test('can’t be started while the user’s previous Sparkle is still running', async () => {
    await startSparkle();
    // The new purchase id gets past the check for repeated requests, so it's the running boost
    // that causes the refusal.
    await expect(startSparkle('second')).rejects.toMatchObject({ code: Code.FailedPrecondition });
    expect(await server.sparksOf(token)).toBe(4);
  });

  test('ends after the paid time', async () => {
    await startSparkle();
    expect((await currentSparkle()).hasCalling).toBe(true);
    // An hour is past the end of the half-hour boost.
    server.clockOffset += HOUR;
    expect((await currentSparkle()).hasCalling).toBe(false);
  });

  test('counts each viewer and each profile visitor only once', async () => {
    await startSparkle();
    // The id has to be read while the boost runs, since `getCallInfoByUser` doesn't return ended
    // ones. `getCallResult` still accepts it later.
    const { callId } = await currentSparkle();
    const result = () => server.client(Call, token).getCallResult({ callId });
    const visitor = server.createUser();
    const viewer = server.createUser();

    await visitProfile(visitor);
    // The visitor also sees the list, and the viewer sees it twice. `profileViews` merges viewers
    // and visitors into one set of two people, while `homepageViews` counts just the one who
    // opened the profile.
    for (const user of [visitor, viewer, viewer]) await openSparkles(user);
    expect(await result()).toMatchObject({ homepageViews: 1, profileViews: 2 });

    // The boost is over now, so neither the returning visitor nor the new one may change its
    // result.
    server.clockOffset += HOUR;
    await visitProfile(visitor);
    await visitProfile(server.createUser());
    expect(await result()).toMatchObject({ homepageViews: 1, profileViews: 2 });
  });

  test('reports by how much it has increased the number of visits to the user’s profile', async () => {
    await startSparkle();
    const { callId } = await currentSparkle();
    const multiple = async () => (await server.client(Call, token).getCallResult({ callId })).multiple;
    // Without visitors the quotient is 0 / 1, which is raised to the minimum of 1.
    expect(await multiple()).toBe(1);

    const visitors = Array.from({ length: 6 }, () => server.createUser());
    // Four of the six visitors see the boost in the list and two come without it, so the factor is
    // 6 / 2 = 3.
    const influencedVisitors = visitors.slice(2);
    for (const visitor of influencedVisitors) await openSparkles(visitor);
    for (const visitor of visitors) await visitProfile(visitor);
    expect(await multiple()).toBe(3);
  });

  test('is included in the number of Sparkles only for users who also see it in the list', async () => {
    await startSparkle();
    const viewer = server.createUser();
    const counted = async () => (await server.client(Call, viewer.token).getCallCount({})).count;
    expect([await counted(), (await openSparkles(viewer)).list.length]).toEqual([1, 1]);
    // Blocking must change the count and the list together, or the app would announce Sparkles
    // that the viewer can't find.
    await server.client(Blacklist, viewer.token).add({ sourceId: id });
    expect([await counted(), (await openSparkles(viewer)).list.length]).toEqual([0, 0]);
  });

  test('is highlighted in the list of Sparkles only if it lasts 24 hours', async () => {
    const member = server.createUser();
    const other = server.createUser();
    // The member buys the shorter boost and the user without a membership the longer one, so a
    // highlight that depended on membership would pick the wrong user.
    server.backend.memberships.extend(member.id, { months: 1, level: 1, product: 'gift' });
    for (const user of [member, other]) server.backend.balances.change(user.id, 18, { zh: '', en: '' });
    await server.client(Call, member.token).startCall({ type: CallDuration.TwoHours, bizId: 'a' });
    await server.client(Call, other.token).startCall({ type: CallDuration.TwentyFourHours, bizId: 'b' });

    // Asks as the user from `beforeEach`, who has no Sparkle here, so both boosts belong to
    // others.
    const { list } = await server.client(Search, token).getCallingTop5({});
    const highlighted = list.filter(({ isHighlighted }) => isHighlighted);
    expect(highlighted.map(({ userId }) => userId)).toEqual([other.id]);
  });
});
