import { autorun, reaction } from 'mobx';
import { display } from '@/device/display';
import { texts } from '../texts/texts';
import type { AppSettingsService } from './AppSettingsService';

/** Puts theme and language on the page, now and whenever they change. */
export function drawSettings(settings: AppSettingsService): void {
  const root = document.documentElement;
  const drawTheme = () => {
    root.dataset.theme = settings.isDark ? 'dark' : 'light';
    display.setBarColour(settings.isDark ? '#0d0d0d' : '#ffffff');
  };
  drawTheme();
  // One theme fades into the other.
  reaction(
    () => settings.isDark,
    () => (document.startViewTransition ? document.startViewTransition(drawTheme) : drawTheme()),
  );
  autorun(() => {
    root.lang = texts.language === 'en' ? 'en' : 'zh-CN';
  });
}
