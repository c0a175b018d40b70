import { autorun, reaction } from 'mobx';
import { texts } from '../texts/texts';
import type { AppSettingsService } from './AppSettingsService';
import { drawTheme } from './drawTheme';

/** Puts theme and language on the page, now and whenever they change. */
export function drawSettings(settings: AppSettingsService): void {
  drawTheme(settings.isDark);
  reaction(
    () => settings.isDark,
    (isDark) => {
      // One theme fades into the other.
      if (document.startViewTransition) document.startViewTransition(() => drawTheme(isDark));
      else drawTheme(isDark);
    },
  );
  autorun(() => {
    document.documentElement.lang = texts.language === 'en' ? 'en' : 'zh-CN';
  });
}
