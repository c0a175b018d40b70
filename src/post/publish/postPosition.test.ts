/*
 * Checks which coordinates reach the server with a post. The first suite has a submission refused,
 * moves the stored latitude to Beijing and submits again from a newly opened page, so the result
 * shows what the draft has kept about its place. The second suite lets a fake positioning device
 * answer after a set delay, which is shorter or longer than publishing is willing to wait. Both
 * read the result from the requests that the fake server has recorded.
 */
import { describe, expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { LocationPickerController } from '@/map/places/LocationPickerController';
import type { PickedLocation } from '@/map/places/PickedLocation';
import { refusal, setUpPublishTests, startPublishing, waitUntilIdle } from './testPublishing';

setUpPublishTests();

const BEIJING = { latitude: 39.9, longitude: 116.4 };

/** Returns what the location picker returns when the user hides their location. */
const hideLocation = (services: Services) =>
  new Promise<PickedLocation | undefined>((resolve) => {
    new LocationPickerController(services, new AbortController().signal, resolve).hideLocation();
  });

describe('a post that is published after a journey', () => {
  it.each([
    ['has the user’s new position', { choosePlace: async () => undefined, latitude: BEIJING.latitude }],
    [
      'still has the place that the user has chosen',
      { choosePlace: async () => ({ address: 'Pier', latitude: 22.3, longitude: 114.2 }), latitude: 22.3 },
    ],
    // With a position, others could see how far away the user is.
    ['has no position if the user has hidden their location', { choosePlace: hideLocation, latitude: 0 }],
  ])('%s', async (_, { choosePlace, latitude }) => {
    const { services, server, openPage } = await startPublishing();
    const { page, draft } = await openPage();
    draft.input.reset('hello');
    // Undefined means that the user has chosen nothing. Hiding the location must give the draft a
    // different value, or the first and third cases couldn't end with latitudes 39.9 and 0.
    draft.setPlace(await choosePlace(services));
    server.error = refusal;
    await page.submit();
    await waitUntilIdle();

    server.error = undefined;
    // Only the latitude moves between the two attempts, so the assertion compares only `lat`.
    await services.store.setDouble('location_latitude', BEIJING.latitude);
    await (await openPage()).page.submit();
    await waitUntilIdle();
    expect(server.published).toMatchObject([{ lat: latitude }]);
  });
});

describe('a post without a chosen place', () => {
  /** Writes a post on a phone that is in Beijing, but whose last known position is from another city. */
  async function writeInBeijing({ positionAgeSeconds = 0, locatingMs = 0 }) {
    const { services, server, openPage } = await startPublishing();
    const locate = () => new Promise((resolve) => setTimeout(() => resolve(BEIJING), locatingMs));
    Object.assign(services.device.positioning, { isAllowed: async () => true, locate });
    await services.store.setBool('permission_location', true);
    // `location_time` is in whole seconds, so an age of 3600 is a position from an hour ago.
    const positionTime = Math.floor(Date.now() / 1000) - positionAgeSeconds;
    await services.store.setInt('location_time', positionTime);
    const { page, draft, close } = await openPage();
    draft.input.reset('到了');
    await vi.advanceTimersByTimeAsync(0);
    return { server, page, close };
  }

  async function publishInBeijing(options: Parameters<typeof writeInBeijing>[0]) {
    const { server, page } = await writeInBeijing(options);
    // The user taps twice.
    const submitted = Promise.all([page.submit(), page.submit()]);
    // A position that takes 1000 ms arrives within these two seconds. One that takes 60,000 ms is
    // still outstanding when they are over.
    await vi.advanceTimersByTimeAsync(2000);
    await submitted;
    await waitUntilIdle();
    return server.published;
  }

  it('is published with the user’s current position', async () => {
    const published = await publishInBeijing({ positionAgeSeconds: 60 });
    // The expected array has one element, so this also proves that the second tap didn't publish
    // another post.
    expect(published).toMatchObject([{ lat: BEIJING.latitude, lng: BEIJING.longitude }]);
  });

  it('waits for a new position if the last known position is an hour old', async () => {
    const published = await publishInBeijing({ positionAgeSeconds: 3600, locatingMs: 1000 });
    expect(published).toMatchObject([{ lat: BEIJING.latitude }]);
  });

  it('is published without a position if locating the phone takes too long', async () => {
    const published = await publishInBeijing({ positionAgeSeconds: 3600, locatingMs: 60_000 });
    expect(published).toMatchObject([{ lat: 0 }]);
  });

  it('doesn’t keep the publish page open until the phone is located', async () => {
    const { page, close } = await writeInBeijing({ positionAgeSeconds: 3600, locatingMs: 60_000 });
    await page.submit();
    // This comes before `waitUntilIdle`, because after it a page that closed too late would pass
    // as well.
    expect(close).toHaveBeenCalled();
    await waitUntilIdle();
  });
});
