import { describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { recordConsentAccepted, startAfterConsent } from './consent';
import { startTestApp } from './startTestApp';

/** The ad network must not receive the phone's position. */
const ADS_WITHOUT_POSITION = 'ads for guid-1 at 0, 0';

describe('start-up', () => {
  it('neither reads the phone’s identity nor starts SDKs before the privacy consent', async () => {
    const { services, calls, tables } = await startTestApp({ preferences: { token: 'token-7' } });
    expect(calls).toEqual([]);
    expect(await tables.preferences.keys()).toEqual([]);

    await recordConsentAccepted(services.store);
    await startAfterConsent(services);
    expect(calls).toEqual(['QQ', 'WeChat', ADS_WITHOUT_POSITION, 'crash reporting', 'analytics']);
    expect(services.store.getInt('download_time')).toBeGreaterThan(0);
  });

  const known = { first_open: true, token: 'token-7', device_memory_level: 2 };

  it('starts the SDKs immediately if the user has agreed earlier, and keeps the stored memory level', async () => {
    const { services, calls } = await startTestApp({
      preferences: { ...known, location_latitude: 31.2, location_longtitude: 121.4 },
    });
    expect(calls).toEqual([
      'agreeInit',
      'QQ',
      'WeChat',
      ADS_WITHOUT_POSITION,
      'crash reporting',
      'analytics',
    ]);
    expect(services.store.getString('device_model')).toBe('One');
    expect(services.store.getDouble('device_memory_level')).toBe(2);
    await expect.poll(() => services.ads.adReady).toBe(true);
  });

  it.each([
    ['a user who has never logged in', { preferences: { first_open: true } }],
    ['a member', { preferences: known, replies: { profile: { vipLevel: 1 } } }],
  ])('doesn’t start the ad SDK for %s', async (_, phone) => {
    expect((await startTestApp(phone)).calls).not.toContain(ADS_WITHOUT_POSITION);
  });
});

describe('theme and language', () => {
  it('follow the phone’s settings until the user chooses others', async () => {
    const { services, turnDark } = await startTestApp({ language: 'en-GB', isDark: true });
    const { settings } = services;
    expect([settings.isDark, texts.language, settings.chatFontSize]).toEqual([true, 'en', 14]);
    turnDark(false);
    expect(settings.isDark).toBe(false);

    await settings.setThemeMode('light');
    await settings.setLanguage('zh');
    turnDark(true);
    expect([settings.isDark, texts.language]).toEqual([false, 'zh']);
    await settings.setLanguage(undefined);
    expect(texts.language).toBe('en');
  });

  it('are restored after a restart, and unknown values are ignored', async () => {
    const start = async (preferences: Record<string, unknown>) => {
      const { settings } = (await startTestApp({ preferences, language: 'fr' })).services;
      return [settings.isDark, texts.language, settings.chatFontSize];
    };
    expect(await start({ theme_code: '2', language_code: 'en', chat_font_size: 21 })).toEqual([
      true,
      'en',
      21,
    ]);
    expect(await start({ theme_code: '7', language_code: 'fr', chat_font_size: 0 })).toEqual([
      false,
      'zh',
      14,
    ]);
  });
});
