/*
 * Checks how the key-value store and the reply cache behave when entries are missing, damaged,
 * outdated or refused by the storage. The tests start an app with `startTestApp`, seeding it
 * through `preferences` and `replies`, and then work with its `services`. Where the public methods
 * can't produce a state, they go through `tables`, which lets them plant broken text, make writes
 * fail or inspect what was stored. Tests that fake the clock switch back to real timers when they
 * are done.
 */
import { create } from '@bufbuild/protobuf';
import type { ConnectRouter } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { cachedReply } from '@/api/client/callApi';
import { SnsVisit } from '@/api/client/sns';
import { Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/start/startTestApp';
import { KeyValueStore } from './KeyValueStore';
import { referencedFiles } from './referencedFiles';

it('KeyValueStore returns new values immediately, and empty values for missing keys', async () => {
  const { store } = (await startTestApp()).services;
  // The writes aren't awaited, because a new value must be readable before it has reached the
  // storage.
  store.setString('phone', '13800000001');
  store.setStringList('7_report_post_list', ['1', '2']);
  store.setBool('safety_tip_showed_quon-2', true);
  expect(store.getString('phone')).toBe('13800000001');
  expect(store.getStringList('7_report_post_list')).toEqual(['1', '2']);
  expect(store.getBool('safety_tip_showed_quon-2')).toBe(true);
  await store.remove('phone');
  expect([
    store.getString('phone'),
    store.getInt('user_status'),
    store.getStringList('post_like_list_7'),
  ]).toEqual(['', 0, []]);
});

it('KeyValueStore applies changes until the app is closed if the phone’s storage is full', async () => {
  const { services, tables } = await startTestApp({ preferences: { theme_code: '1' } });
  const refuse = async () => {
    throw new DOMException('', 'UnknownError');
  };
  // From here on, writing and removing reject. `setString` reports this by resolving to false
  // instead of rejecting, and the new value can still be read.
  Object.assign(tables.preferences, { write: refuse, remove: refuse });
  expect(await services.store.setString('theme_code', '2')).toBe(false);
  expect(services.store.getString('theme_code')).toBe('2');
  await services.store.remove('theme_code');
  expect(services.store.getString('theme_code')).toBe('');
});

it('KeyValueStore ignores damaged values', async () => {
  const { services, tables } = await startTestApp({ preferences: { user_status: 4 } });
  // The text lacks its closing quote, so it isn't valid JSON. A second store is then loaded from
  // the same storage, and the damaged entry must not affect its neighbour `user_status`.
  await tables.preferences.write(new Map([['theme_code', '"2']]));
  const { preferences, protectedPreferences } = services.device;
  const store = await KeyValueStore.load(preferences, protectedPreferences);
  expect([store.getString('theme_code'), store.getInt('user_status')]).toEqual(['', 4]);
});

it('KeyValueStore keeps secrets only in the protected storage, and moves those of old versions there', async () => {
  const { services, tables } = await startTestApp({ preferences: { token: 'old', user_status: 4 } });
  expect(services.store.getString('token')).toBe('old');
  await services.store.setString('7_im_token', 'secret');
  expect(await tables.preferences.keys()).toEqual(['user_status']);
  // Values are stored as JSON, hence the inner quotes. The token was seeded as a plain preference
  // and must have left that table.
  expect(await tables.protected.readAll()).toEqual(
    new Map([
      ['token', '"old"'],
      ['7_im_token', '"secret"'],
    ]),
  );
});

it('clearing the cache keeps drafts, search filters and the user’s own profile', async () => {
  const { cache } = (
    await startTestApp({
      replies: {
        profile: {},
        '7_place_draft': {},
        '7_city_region': {},
        public_post_list: {},
        '7_user_info': {},
        '8_user_info': {},
        '7_history_user': {},
      },
    })
  ).services;
  await cache.clearExceptKept(7);
  const keys = [
    'profile',
    '7_place_draft',
    '7_city_region',
    'public_post_list',
    '7_user_info',
    '8_user_info',
    '7_history_user',
  ];
  const remaining = await Promise.all(keys.map((key) => cache.readMap(key)));
  // `profile` is an account key, the draft counts as unsent, and "7_city_region" and "7_user_info"
  // have a needed suffix after the right id. "8_user_info" has another user's id, and
  // "_history_user" is not a needed suffix.
  expect(remaining.map(Boolean)).toEqual([true, true, true, false, true, false, false]);
});

it('evictExpired removes pages that were last opened a month ago, but no data of the account', async () => {
  vi.useFakeTimers();
  const { cache } = (await startTestApp({ replies: { '7_place_draft': {} } })).services;
  // Moves the clock on from the current fake time, so two calls of 20 days add up to 40. Timers
  // don't fire, so the written days are still only in memory when `evictExpired` runs.
  const pass = (days: number) => vi.setSystemTime(Date.now() + days * 24 * 60 * 60 * 1000);
  await cache.cacheReplyJson('userhome_1', {});
  await cache.cacheReplyJson('userhome_2', {});
  pass(20);
  await cache.cacheReplyJson('userhome_2', {});
  pass(20);
  await cache.evictExpired();
  const remaining = await Promise.all(
    ['userhome_1', 'userhome_2', '7_place_draft'].map((key) => cache.readMap(key)),
  );
  // "userhome_1" was written 40 days ago, which is over the limit of 30, and "userhome_2" only 20
  // days ago. The draft starts with a user id and is therefore never a candidate.
  expect(remaining.map(Boolean)).toEqual([false, true, true]);
  vi.useRealTimers();
});

it('cacheReplyJson writes the list of all pages’ dates once when several pages are opened', async () => {
  vi.useFakeTimers();
  const { services, tables } = await startTestApp();
  const write = vi.spyOn(tables.api_cache, 'write');
  // Collects only the writes that contain the list of days. Writes of the replies themselves yield
  // an empty array, which `flatMap` drops.
  const savedDays = () => write.mock.calls.flatMap(([entries]) => entries.get('written') ?? []);
  for (const key of ['userhome_1', 'userposts_1', 'userhome_2']) await services.cache.cacheReplyJson(key, {});
  // The replies are written by now, but their days wait for the timer that the first of them
  // started. The later two join that timer instead of starting their own.
  expect(savedDays()).toEqual([]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(savedDays().map((days) => Object.keys(JSON.parse(days)))).toEqual([
    ['userhome_1', 'userposts_1', 'userhome_2'],
  ]);
  vi.useRealTimers();
});

it('referencedFiles finds the files of all accounts’ drafts, but ignores cached pages of other users', async () => {
  const { services } = await startTestApp({
    replies: {
      '7_place_draft': { logo: 'local:logo' },
      '8_profile_draft': { avatar: 'local:face' },
      userhome_1: { intro: 'local:food' },
    },
  });
  // Both drafts start with a user id and an underscore, whoever is signed in. "userhome_1"
  // doesn't, so its text isn't searched.
  expect(await referencedFiles(services)).toEqual(['local:logo', 'local:face']);
});

it('LocalCacheService treats damaged entries and entries of another type as missing', async () => {
  const { services, tables } = await startTestApp({ replies: { list: [1], map: { a: 1 } } });
  // Written directly to the table, because `cacheReplyJson` would always produce valid JSON.
  await tables.api_cache.write(new Map([['broken', '{"a":']]));
  // This is valid JSON, but "x" can't be parsed as a numeric `userId`, so the failure comes from
  // the schema.
  await tables.im_user.write(new Map([['quon-1', '{"userId":"x"}']]));
  const { cache } = services;
  expect(await cache.readMap('list')).toBeUndefined();
  expect(await cache.readCachedList('list')).toEqual([1]);
  expect(await cache.readCachedList('map')).toBeUndefined();
  expect(await cache.readMap('broken')).toBeUndefined();
  expect(await cache.readImUser('quon-1')).toBeUndefined();

  const user = create(UserMetaExtendedSchema, { userId: 2, nickname: '林屿' });
  await cache.writeImUsers(new Map([['quon-2', user]]));
  expect(await cache.readImUser('quon-2')).toEqual(user);
});

it('updates the relative times of a cached reply to the current time and language', async () => {
  // Only `Date` is faked, so real timers that the app or the request may wait for keep running.
  vi.useFakeTimers({ toFake: ['Date'] });
  const times = ['刚刚', '50分钟前', '3小时前', '07-08'];
  const backEnd = (router: ConnectRouter) =>
    router.service(Visit, {
      getVisitorList: () => ({ list: times.map((lastVisitTime) => ({ lastVisitTime })) }),
    });
  const preferences = { token: 'token-7', language_code: 'en' };
  await startTestApp({ preferences, backEnd });
  // This call puts the reply into the cache, from which `cachedReply` reads it after the clock has
  // moved.
  await SnsVisit.getVisitorList(0);
  vi.setSystemTime(Date.now() + 30 * 60 * 1000);
  const cached = await cachedReply(() => SnsVisit.getVisitorList(0));
  vi.useRealTimers();
  // Half an hour is added to each age: "just now" becomes 30 minutes, 50 minutes become 80 and are
  // shown as 1 hour, and 3.5 hours are shown as 3. "07-08" is a date rather than an age and stays
  // as it is.
  expect(cached?.list.map((visit) => visit.lastVisitTime)).toEqual([
    '30 min ago',
    '1 hr ago',
    '3 hr ago',
    '07-08',
  ]);
});
