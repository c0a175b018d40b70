import { describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { recordConsentAccepted, startAfterConsent } from './consent';
import { startTestApp } from './testApp';

/** They learn nothing of where the phone is. */
const ADS = 'ads for guid-1 at 0, 0';

describe('the start', () => {
  it('touches neither who the phone is nor other companies before the consent', async () => {
    const { services, calls, tables } = await startTestApp({ preferences: { token: 'token-7' } });
    expect(calls).toEqual([]);
    expect(await tables.preferences.keys()).toEqual([]);

    await recordConsentAccepted(services.store);
    await startAfterConsent(services);
    expect(calls).toEqual(['QQ', 'WeChat', ADS, 'crash reporting', 'analytics']);
    expect(services.store.getInt('download_time')).toBeGreaterThan(0);
  });

  const known = { first_open: true, token: 'token-7', device_memory_level: 2 };

  it('runs straight on once the consent was given, and keeps what it knows of the phone', async () => {
    const { services, calls } = await startTestApp({
      preferences: { ...known, location_latitude: 31.2, location_longtitude: 121.4 },
    });
    expect(calls).toEqual(['agreeInit', 'QQ', 'WeChat', ADS, 'crash reporting', 'analytics']);
    expect(services.store.getString('device_model')).toBe('One');
    expect(services.store.getDouble('device_memory_level')).toBe(2);
    await expect.poll(() => services.ads.adReady).toBe(true);
  });

  it.each([
    ['who never logged in', { preferences: { first_open: true } }],
    ['who is a member', { preferences: known, replies: { profile: { vipLevel: 1 } } }],
  ])('tells those who sell ads nothing of somebody %s', async (_, phone) => {
    expect((await startTestApp(phone)).calls).not.toContain(ADS);
  });
});

describe('theme and language', () => {
  it('follow the phone until the user chooses', async () => {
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

  it('come back as chosen; an unknown choice counts as none', async () => {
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
