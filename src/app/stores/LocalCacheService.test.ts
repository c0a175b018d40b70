/*
 * Checks what the local cache keeps, what it drops and what it changes on reading. Tests fill the
 * tables through `replies`, through the service or by writing raw text, then look at the service's
 * answers or at the remaining keys. The tests about age run on fake timers and move the clock by
 * hand. The last group checks which cached entries count as references to local files.
 */
import { create } from '@bufbuild/protobuf';
import type { ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { cachedReply } from '@/api/client/cachedReply';
import { SnsVisit } from '@/api/client/sns';
import { Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/test/startTestApp';
import { readTable } from '../session/testSession';
import { referencedFiles } from './referencedFiles';

const DAY_MS = 24 * 60 * 60 * 1000;

describe('the local cache', () => {
  it.each([
    ['keeps the user’s own profile', 'profile', true],
    ['keeps the user’s own information', '7_user_info', true],
    ['keeps drafts', '7_place_draft', true],
    ['keeps the chosen region', '7_city_region', true],
    ['removes the browsing history', '7_history_user', false],
    ['removes public posts', 'public_post_list', false],
    ['removes the information of another account', '8_user_info', false],
  ])('%s when the user clears the cache', async (_, key, isKept) => {
    // The key alone decides whether an entry stays, so an empty object is enough as its content.
    const { services, tables } = await startTestApp({ replies: { [key]: {} } });
    await services.cache.clearExceptKept(7);
    expect(await tables.api_cache.keys()).toEqual(isKept ? [key] : []);
  });

  it('ignores a damaged entry', async () => {
    const { services, tables } = await startTestApp();
    await tables.api_cache.write(new Map([['broken', '{"a":']]));
    // This text is valid JSON, unlike the one above, but its `userId` isn't a number, so it can't
    // become a user profile.
    await tables.im_user.write(new Map([['quon-1', '{"userId":"x"}']]));
    expect(await services.cache.readMap('broken')).toBeUndefined();
    expect(await services.cache.readImUser('quon-1')).toBeUndefined();
  });

  it('ignores an entry of the wrong type', async () => {
    const { cache } = (await startTestApp({ replies: { list: [1], map: { a: 1 } } })).services;
    expect(await cache.readCachedList('list')).toEqual([1]);
    expect(await cache.readMap('list')).toBeUndefined();
    expect(await cache.readMap('map')).toEqual({ a: 1 });
    expect(await cache.readCachedList('map')).toBeUndefined();
  });

  it('doesn’t fail if the phone’s storage is too full to remove an entry', async () => {
    const { services, tables } = await startTestApp();
    vi.spyOn(tables.api_cache, 'remove').mockRejectedValue(new DOMException('', 'QuotaExceededError'));
    await expect(services.cache.remove('7_place_draft')).resolves.toBeUndefined();
  });

  it('stores and returns the profiles of chat partners', async () => {
    const { cache } = (await startTestApp()).services;
    const user = create(UserMetaExtendedSchema, { userId: 2, nickname: '林屿' });
    await cache.writeImUsers(new Map([['quon-2', user]]));
    expect(await cache.readImUser('quon-2')).toEqual(user);
  });
});

describe('as time passes, the local cache', () => {
  // The clock is faked before the app starts, so that entries get their timestamps from the same
  // clock that the tests advance.
  beforeEach(() => {
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  it('deletes profiles that weren’t updated for a month, but keeps the user’s drafts', async () => {
    const { services, tables } = await startTestApp({ replies: { '7_place_draft': {} } });
    const { cache } = services;
    await cache.cacheReplyJson('userhome_1', {});
    await cache.cacheReplyJson('userhome_2', {});
    vi.setSystemTime(Date.now() + 20 * DAY_MS);
    await cache.cacheReplyJson('userhome_2', {});
    vi.setSystemTime(Date.now() + 20 * DAY_MS);
    // By now 40 days have passed since 'userhome_1' was written, but only 20 since the second
    // write of 'userhome_2'. Without that second write, both would be too old.
    await cache.evictExpired();
    const remaining = await tables.api_cache.keys();
    expect(remaining).not.toContain('userhome_1');
    expect(remaining).toEqual(expect.arrayContaining(['userhome_2', '7_place_draft']));
  });

  it('deletes an entry of unknown age a month after its first cleanup, even if the app restarts', async () => {
    const { services, tables } = await startTestApp({ replies: { userhome_1: {} } });
    // The entry was put into the table without a timestamp, so its age counts from this cleanup.
    await services.cache.evictExpired();
    vi.setSystemTime(Date.now() + 31 * DAY_MS);
    // The new app gets a copy of the table, so it knows the entry's age only if the first cleanup
    // stored it there.
    const restarted = await startTestApp({ replies: await readTable(tables.api_cache) });
    await restarted.services.cache.evictExpired();
    expect(await restarted.tables.api_cache.keys()).not.toContain('userhome_1');
  });

  it('saves the timestamps of its entries at most once a minute, to limit disk writes', async () => {
    const { services, tables } = await startTestApp();
    const write = vi.spyOn(tables.api_cache, 'write');
    // Picks the timestamps out of all writes so far. Writes that contain only replies have no
    // 'written' entry and add nothing to the list.
    const savedDays = () => write.mock.calls.flatMap(([entries]) => entries.get('written') ?? []);
    for (const key of ['userhome_1', 'userposts_1', 'userhome_2'])
      await services.cache.cacheReplyJson(key, {});
    expect(savedDays()).toEqual([]);

    // One save covers all three replies, since they were cached within the same minute.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(savedDays()).toHaveLength(1);
    expect(Object.keys(JSON.parse(savedDays()[0]!))).toEqual(['userhome_1', 'userposts_1', 'userhome_2']);

    await services.cache.cacheReplyJson('userhome_3', {});
    await vi.advanceTimersByTimeAsync(60_000);
    // The spy's calls add up, so 2 means one further save for the second minute.
    expect(savedDays()).toHaveLength(2);
  });

  it('updates relative times such as "5 min ago" when it returns a cached reply', async () => {
    // In English: just now, 50 minutes ago, 3 hours ago, and a plain date.
    const times = ['刚刚', '50分钟前', '3小时前', '07-08'];
    const backEnd = (router: ConnectRouter) =>
      router.service(Visit, {
        getVisitorList: () => ({ list: times.map((lastVisitTime) => ({ lastVisitTime })) }),
      });
    await startTestApp({ preferences: { token: 'token-7', language_code: 'en' }, backEnd });
    // The first call goes to the back end and fills the cache, from which the reply is read half
    // an hour later.
    await SnsVisit.getVisitorList(0);
    vi.setSystemTime(Date.now() + 30 * 60 * 1000);
    const cached = await cachedReply(() => SnsVisit.getVisitorList(0));
    // Adding 30 minutes turns "just now" into 30 min, and 50 min into 80, shown as 1 hr. 3 hours
    // become 3.5, still shown as 3 hr. A date isn't relative, so it stays.
    expect(cached?.list.map(({ lastVisitTime }) => lastVisitTime)).toEqual([
      '30 min ago',
      '1 hr ago',
      '3 hr ago',
      '07-08',
    ]);
  });
});

describe('referencedFiles', () => {
  it('finds the files that drafts use, but not the files in cached profiles', async () => {
    const { services } = await startTestApp({
      replies: {
        '7_place_draft': { logo: 'local:logo' },
        '8_profile_draft': { avatar: 'local:face' },
        userhome_1: { intro: 'local:food' },
      },
    });
    // Drafts count whichever account they belong to, here 7 and 8. 'local:food' is left out
    // although it has the same form, because its entry is a cached profile.
    expect(await referencedFiles(services)).toEqual(['local:logo', 'local:face']);
  });
});
