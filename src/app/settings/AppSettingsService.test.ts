/*
 * Checks how stored choices, the phone's settings and the defaults combine. Tests start an app
 * with given preferences, then read the theme from its settings service. The language comes from
 * the module-wide `texts`, so it is whatever was loaded last.
 */
import { describe, expect, it } from 'vitest';
import { startTestApp } from '@/test/startTestApp';
import { texts } from '../texts/texts';

describe('the theme and the language', () => {
  it('follow the phone’s settings until the user chooses others', async () => {
    const { services, turnDark } = await startTestApp({ language: 'en-GB', isDark: true });
    const { settings } = services;
    expect(settings.isDark).toBe(true);
    expect(texts.language).toBe('en');
    turnDark(false);
    expect(settings.isDark).toBe(false);

    await settings.setThemeMode('light');
    await settings.setLanguage('zh');
    // The service still records this change, but the chosen mode 'light' takes precedence over it
    // in `isDark`.
    turnDark(true);
    expect(settings.isDark).toBe(false);
    expect(texts.language).toBe('zh');
  });

  it('follow the phone’s settings again when the user selects "System Default"', async () => {
    const { services, turnDark } = await startTestApp({
      preferences: { theme_code: '1', language_code: 'zh' },
      language: 'en-GB',
    });
    const { settings } = services;
    await settings.setThemeMode('system');
    await settings.setLanguage(undefined);
    turnDark(true);
    expect(settings.isDark).toBe(true);
    expect(texts.language).toBe('en');
  });

  // In the second case, '7' matches no theme code, so the mode is 'system'. 'fr' is unsupported
  // both as the stored and as the phone's language, which leaves 'zh'. Size 0 isn't above 0, so it
  // becomes 14.
  it.each([
    [
      'are restored after a restart',
      { theme_code: '2', language_code: 'en', chat_font_size: 21 },
      { isDark: true, language: 'en', chatFontSize: 21 },
    ],
    [
      'have default values if the stored ones are unknown',
      { theme_code: '7', language_code: 'fr', chat_font_size: 0 },
      { isDark: false, language: 'zh', chatFontSize: 14 },
    ],
  ])('%s', async (_, preferences, expected) => {
    const { settings } = (await startTestApp({ preferences, language: 'fr' })).services;
    const { isDark, chatFontSize } = settings;
    expect({ isDark, language: texts.language, chatFontSize }).toEqual(expected);
  });
});
