import { display } from '@/device/display';

const KEY = 'theme';

export function applyTheme(isDark: boolean): void {
  document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
  display.setBarColour(isDark ? '#0d0d0d' : '#ffffff');
  localStorage.setItem(KEY, String(isDark));
}

/** The first picture can't wait for the stores: it takes the theme that was drawn last. */
export function applyStoredTheme(): void {
  const stored = localStorage.getItem(KEY);
  applyTheme(stored ? stored === 'true' : display.isDark);
}
