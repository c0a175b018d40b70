import { autorun, reaction } from 'mobx';
import { texts } from '../texts/texts';
import type { AppSettingsService } from './AppSettingsService';
import { applyTheme, storeThemeMode } from './applyTheme';

/** Applies the theme and the language to the document, now and whenever they change. */
export function applySettings(settings: AppSettingsService): void {
  applyTheme(settings.isDark);
  reaction(
    () => settings.isDark,
    (isDark) => {
      // Cross-fades the two themes.
      if (document.startViewTransition) document.startViewTransition(() => applyTheme(isDark));
      else applyTheme(isDark);
    },
  );
  autorun(() => storeThemeMode(settings.themeMode));
  autorun(() => {
    document.documentElement.lang = texts.language === 'en' ? 'en' : 'zh-CN';
  });
}
