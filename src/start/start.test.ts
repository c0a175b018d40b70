import { describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { recordConsentAccepted, startAfterConsent } from './consent';
import { startTestApp } from './testApp';

describe('the start', () => {
  it('touches neither who the phone is nor other companies before the consent', async () => {
    const { services, told, tables } = await startTestApp({ preferences: { token: 'token-7' } });
    expect(told).toEqual([]);
    expect(await tables.preferences.keys()).toEqual([]);

    await recordConsentAccepted(services.store);
    await startAfterConsent(services);
    expect(told).toEqual(['QQ', 'WeChat', 'ads for guid-1', 'crash reporting', 'analytics']);
    expect(services.store.getInt('download_time')).toBeGreaterThan(0);
  });

  it('runs straight on once the consent was given, and keeps what it knows of the phone', async () => {
    const { services, told } = await startTestApp({
      preferences: { first_open: true, token: 'token-7', device_memory_level: 2 },
    });
    expect(told).toEqual(['agreeInit', 'QQ', 'WeChat', 'ads for guid-1', 'crash reporting', 'analytics']);
    expect(services.store.getString('device_model')).toBe('One');
    expect(services.store.getDouble('device_memory_level')).toBe(2);
    await expect.poll(() => services.ads.adReady).toBe(true);
  });

  it('shows no ads to someone who never logged in', async () => {
    const { services } = await startTestApp({ preferences: { first_open: true } });
    expect(services.ads.adReady).toBe(false);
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
