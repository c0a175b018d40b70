import { autorun, reaction } from 'mobx';
import { texts } from '../texts/texts';
import type { AppSettingsService } from './AppSettingsService';
import { applyTheme, storeThemeMode } from './applyTheme';

/** Puts theme and language on the page, now and whenever they change. */
export function applySettings(settings: AppSettingsService): void {
  applyTheme(settings.isDark);
  reaction(
    () => settings.isDark,
    (isDark) => {
      // One theme fades into the other.
      if (document.startViewTransition) document.startViewTransition(() => applyTheme(isDark));
      else applyTheme(isDark);
    },
  );
  autorun(() => storeThemeMode(settings.themeMode));
  autorun(() => {
    document.documentElement.lang = texts.language === 'en' ? 'en' : 'zh-CN';
  });
}
