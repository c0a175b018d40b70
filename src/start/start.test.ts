/*
 * Starts a test app with different stored preferences and reads its log of calls to see which SDKs
 * start, in which order and under which conditions. Consent is either in the preferences before
 * the start or given during the test through the consent functions. The ad SDK's outcome can
 * arrive after the start has finished, so it is polled.
 */
import { describe, expect, it, vi } from 'vitest';
import { startTestApp } from '@/test/startTestApp';
import { recordConsentAccepted, startAfterConsent } from './consent';

/** The ad network must not receive the phone's position, even if the app knows it. */
const ADS_WITHOUT_POSITION = 'ads for guid-1 at 0, 0';

/**
 * A first_open of true stands for an accepted privacy policy; the token makes the user count as
 * logged in.
 */
const consented = { first_open: true, token: 'token-7' };

describe('at its start, the app', () => {
  it('doesn’t identify the phone or start third-party SDKs before the user’s consent', async () => {
    const { calls, tables } = await startTestApp({ preferences: { token: 'token-7' } });
    expect(calls).toEqual([]);
    expect(await tables.preferences.keys()).toEqual([]);
  });

  it('starts third-party SDKs when the user accepts the privacy policy', async () => {
    const { services, calls } = await startTestApp({ preferences: { token: 'token-7' } });
    await recordConsentAccepted(services.store);
    await startAfterConsent(services);
    // The comparison includes the order. The agreeInit entry is absent here but leads the list
    // when consent was stored before the start.
    expect(calls).toEqual(['QQ', 'WeChat', ADS_WITHOUT_POSITION, 'crash reporting', 'analytics']);
    expect(services.store.getInt('download_time')).toBeGreaterThan(0);
  });

  it('starts third-party SDKs at once if the user has already accepted the privacy policy', async () => {
    const { services, calls } = await startTestApp({
      preferences: { ...consented, location_latitude: 31.2, location_longtitude: 121.4 },
    });
    expect(calls).toEqual([
      'agreeInit',
      'QQ',
      'WeChat',
      ADS_WITHOUT_POSITION,
      'crash reporting',
      'analytics',
    ]);
    await expect.poll(() => services.ads.adReady).toBe(true);
  });

  it('registers the ad SDK only once, even if it is started twice at the same time', async () => {
    const { services, calls } = await startTestApp({ preferences: { token: 'token-7' } });
    // The first two calls overlap and the third comes after both are done, so neither a running
    // nor a finished start may register again.
    await Promise.all([services.ads.start(), services.ads.start()]);
    await services.ads.start();
    expect(calls).toHaveLength(1);
  });

  it('starts without ads if the ad SDK fails, and reports the error', async () => {
    const { services, calls } = await startTestApp({ preferences: { token: 'token-7' } });
    vi.spyOn(services.ads.sdk, 'register').mockRejectedValueOnce(new Error('no ads today'));
    // This must resolve although the ad SDK fails; the error reaches the log as a crash report
    // instead.
    await startAfterConsent(services);
    await expect.poll(() => calls).toContain('crash: no ads today');
    expect(services.ads.adReady).toBe(false);
  });

  it('updates the stored information about the phone, except for the memory size', async () => {
    // The stored level 2 must survive the start, while device_model is filled in by it.
    const { services } = await startTestApp({ preferences: { ...consented, device_memory_level: 2 } });
    expect(services.store.getString('device_model')).toBe('One');
    expect(services.store.getDouble('device_memory_level')).toBe(2);
  });

  it.each([
    ['starts the ad SDK for a user without a membership', { preferences: consented }, true],
    ['doesn’t start the ad SDK for a user who isn’t logged in', { preferences: { first_open: true } }, false],
    [
      'doesn’t start the ad SDK for a member',
      { preferences: consented, replies: { profile: { vipLevel: 1 } } },
      false,
    ],
  ])('%s', async (_, phone, isStarted) => {
    const { calls } = await startTestApp(phone);
    // Crash reporting is logged after the ads in the start order, so once it is there, a missing
    // ads entry means that they weren't started.
    expect(calls).toContain('crash reporting');
    expect(calls.some((call) => call.startsWith('ads'))).toBe(isStarted);
  });
});
