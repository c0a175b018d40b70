import { display } from '@/device/display';
import type { ThemeMode } from './AppSettingsService';

const STORED_MODE_KEY = 'theme';

export function applyTheme(isDark: boolean): void {
  document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
  display.setBarColor(isDark ? '#0d0d0d' : '#ffffff');
}

/**
 * The launch screen renders before the app's stores are loaded, so the theme is also stored in
 * `localStorage`.
 */
export const storeThemeMode = (mode: ThemeMode): void => localStorage.setItem(STORED_MODE_KEY, mode);

export function applyStoredTheme(): void {
  const mode = localStorage.getItem(STORED_MODE_KEY);
  applyTheme(mode === 'dark' || (mode !== 'light' && display.isDark));
}
