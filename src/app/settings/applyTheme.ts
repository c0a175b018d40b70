import { display } from '@/device/display';
import type { ThemeMode } from './AppSettingsService';

const KEY = 'theme';

export function applyTheme(isDark: boolean): void {
  document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
  display.setBarColour(isDark ? '#0d0d0d' : '#ffffff');
}

/** The first picture can't wait for the stores: it finds the user's choice here. */
export const storeThemeMode = (mode: ThemeMode): void => localStorage.setItem(KEY, mode);

export function applyStoredTheme(): void {
  const mode = localStorage.getItem(KEY);
  applyTheme(mode === 'dark' || (mode !== 'light' && display.isDark));
}
