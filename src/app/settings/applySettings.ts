import { autorun, reaction } from 'mobx';
import { texts } from '../texts/texts';
import type { AppSettingsService } from './AppSettingsService';
import { applyTheme, storeThemeMode } from './applyTheme';

/** Applies the theme and the language to the document, now and whenever they change. */
export function applySettings(settings: AppSettingsService): void {
  applyTheme(settings.isDark);
  reaction(() => settings.isDark, crossFadeTo);
  autorun(() => storeThemeMode(settings.themeMode));
  autorun(() => {
    document.documentElement.lang = texts.language === 'en' ? 'en' : 'zh-CN';
  });
}

function crossFadeTo(isDark: boolean): void {
  const change = () => applyTheme(isDark);
  // The promise rejects if the browser skips the animation, for example while the app is in the background.
  if (document.startViewTransition) document.startViewTransition(change).ready.catch(() => {});
  else change();
}
