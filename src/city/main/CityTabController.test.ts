import { create } from '@bufbuild/protobuf';
import { when } from 'mobx';
import { afterEach, expect, it, vi } from 'vitest';
import { cachedReply } from '@/api/client/callApi';
import { Search } from '@/api/client/search';
import { Post, PostPublicInfoSchema } from '@/api/schema/gen/feed/v1/feed_pb';
import { Search as SearchService } from '@/api/schema/gen/search/v1/search_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { SessionScope } from '@/app/session/SessionScope';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { startTestApp, type TestAppOptions } from '@/start/startTestApp';
import { cityOf } from './CityTabController';

const zhejiang = { name: '浙江', adminCode: '330000' };
const beijing = { name: '北京', adminCode: '110000' };
const located = { permission_location: true, location_latitude: 30.2, location_longtitude: 120.1 };

/**
 * Opens the City tab. The server names each place after its
 * region. `hold` delays a region's places until they are released.
 */
async function startCity(options: TestAppOptions & { region?: object; places?: [] } = {}) {
  const heldReplies = new Map<string, Promise<void>>();
  const { services, calls, enterState } = await startTestApp({
    ...options,
    preferences: { token: crypto.randomUUID(), ...options.preferences },
    backEnd: (router) => {
      router.service(Online, { getAdminCodeByGeo: () => options.region ?? zhejiang });
      router.service(SearchService, {
        queryClubByCodeAndGeo: async ({ adminCode }) => {
          await heldReplies.get(adminCode);
          return { list: options.places ?? [{ id: 1, name: adminCode }] };
        },
        queryActiveUserByCode: () => ({ list: [] }),
      });
      router.service(Post, { getListByCodeNew: () => ({ last: 0, list: [] }) });
    },
  });
  const hold = (adminCode: string) => {
    let release = () => {};
    heldReplies.set(
      adminCode,
      new Promise((resolve) => {
        release = resolve;
      }),
    );
    return release;
  };
  return { city: cityOf(services), services, calls, hold, enterState };
}

afterEach(() => {
  vi.useRealTimers();
});

it('ignores a late response for a region when the user has selected another one', async () => {
  const { city, hold } = await startCity({ preferences: located });
  const release = hold('330000');
  void city.refresh();
  await when(() => city.content !== undefined);
  city.selectRegion(beijing);
  const names = () => city.content!.places.items.map(({ name }) => name);
  await when(() => names().length > 0);
  release();
  await city.refresh();
  expect([city.content!.region.name, city.currentRegion?.name, ...names()]).toEqual([
    '北京',
    '浙江',
    '110000',
  ]);
});

it('adds the user’s new post to a region that they selected before the phone found them there', async () => {
  const { city, services } = await startCity({ preferences: located, replies: { my_area: beijing } });
  await city.restore();
  city.selectRegion(zhejiang);
  const { posts } = city.content!;
  await when(() => posts.loaded);
  postStoreOf(services).addPublished(create(PostPublicInfoSchema, { postId: 5, sourceId: 5 }));
  expect(posts.items).toEqual([]);
  await city.refresh();
  expect(posts.items).toEqual([5]);
});

it('shows the cached region before it sends any request', async () => {
  const { city, calls } = await startCity({
    replies: { my_area: zhejiang, nearby_quon: { list: [{ id: 3, name: '月下酒窖' }] } },
  });
  await city.restore();
  expect(city.content!.places.items).toMatchObject([{ name: '月下酒窖' }]);
  expect(calls).toEqual([]);
});

it('replaces the cached places when the user has travelled to another region since the last start', async () => {
  const { city } = await startCity({
    preferences: located,
    replies: { my_area: beijing, nearby_quon: { list: [{ id: 3, name: '月下酒窖' }] } },
    places: [],
  });
  await city.refresh();
  await when(() => city.content!.region.name === '浙江' && city.content!.places.loaded);
  const cached = await cachedReply(() => Search.queryClubByCodeAndGeo(zhejiang.adminCode, 1, 5, true));
  expect(cached?.list).toEqual([]);
});

it('shows the new region when the user returns to the app there, and new places within the same region', async () => {
  const options = { preferences: located, region: zhejiang };
  const { city, services, calls, enterState } = await startCity(options);
  openController(() => city);
  await city.refresh();
  const resumeAt = (latitude: number, longitude: number) => {
    const locate = async () => ({ latitude, longitude });
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
    void services.store.setInt('location_time', 0);
    calls.length = 0;
    enterState('resumed');
  };
  resumeAt(29.9, 121.6);
  await expect.poll(() => calls).toContain('QueryClubByCodeAndGeo');
  options.region = beijing;
  resumeAt(39.9, 116.4);
  await expect.poll(() => city.content?.region.name).toBe('北京');
});

it('requests the region only once while the user’s position changes by a few metres', async () => {
  const { city, services, calls } = await startCity({ preferences: located });
  for (const latitude of [30.2001, 30.2002, 30.2003]) {
    const locate = async () => ({ latitude, longitude: 120.1 });
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
    await services.store.setInt('location_time', 0);
    await city.refresh();
  }
  expect(calls.filter((call) => call === 'GetAdminCodeByGeo')).toHaveLength(1);
});

it('asks for the location permission when the user opens the tab, but not when they return to the app', async () => {
  const { city, services, enterState } = await startCity();
  const root = { shownTab: 'chat', showGuide() {} };
  services.root = root as unknown as Services['root'];
  openController(() => city);
  await city.refresh();
  expect(navigator.top).toBeUndefined();
  root.shownTab = 'near';
  void city.refresh();
  await expect.poll(() => navigator.top?.kind).toBe('dialog');
  navigator.close(navigator.top!, false);
  await city.refresh();
  enterState('resumed');
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(navigator.top).toBeUndefined();
});

it('shows the selected region at the next start if the user doesn’t share their position', async () => {
  const { city, services } = await startCity();
  city.selectRegion(beijing);
  services.currentUser.session = new SessionScope();
  const nextRun = cityOf(services);
  void nextRun.refresh();
  await expect.poll(() => nextRun.isLocating).toBe(false);
  expect([nextRun.content?.region.name, nextRun.currentRegion, navigator.top]).toEqual([
    '北京',
    undefined,
    undefined,
  ]);
});

it('refreshes people after two minutes in the background, and also places and posts after an hour', async () => {
  const { city, calls, enterState } = await startCity();
  city.selectRegion(beijing);
  openController(() => city);
  await city.refresh();
  const now = vi.spyOn(Date, 'now');
  const resumeAfter = (minutes: number) => {
    calls.length = 0;
    enterState('hidden');
    now.mockReturnValue(Date.now() + minutes * 60_000);
    enterState('resumed');
  };
  const expectCalls = () => expect.poll(() => calls.toSorted());
  resumeAfter(1);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(calls).toEqual([]);
  resumeAfter(3);
  await expectCalls().toEqual(['QueryActiveUserByCode']);
  resumeAfter(60);
  await expectCalls().toEqual(['GetListByCodeNew', 'QueryActiveUserByCode', 'QueryClubByCodeAndGeo']);
  vi.restoreAllMocks();
});

it('stops locating after two responses without a region, so that the user can select one', async () => {
  const { city, calls } = await startCity({ preferences: located, region: {} });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const refreshing = city.refresh();
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(3000);
  await vi.waitFor(() => expect(calls.length).toBeGreaterThan(1));
  await vi.advanceTimersByTimeAsync(3000);
  await refreshing;
  expect([calls.length, city.content, city.isLocating]).toEqual([2, undefined, false]);
});
