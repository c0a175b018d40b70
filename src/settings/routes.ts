/*
 * Maps the paths of the settings section to their pages, each with a dynamic import that loads the
 * page's module on demand.
 */
import { page } from '@/app/navigation/page';

/**
 * Other code opens these pages by path, as `PrivacySettingsPage` does with '/me_black_list', so a
 * renamed path must change there too.
 */
export const settingsRoutes = [
  page('/me_setting_index', () => import('./SettingsIndexPage')),
  page('/me_setting_theme', () => import('./appearance/ThemePage')),
  page('/me_setting_language', () => import('./appearance/LanguagePage')),
  page('/me_setting_privacy', () => import('./switches/PrivacySettingsPage')),
  page('/me_setting_notify', () => import('./switches/NotificationSettingsPage')),
  page('/me_setting_terms', () => import('./about/TermsPage')),
  page('/me_setting_about', () => import('./about/AboutPage')),
  page('/me_setting_account', () => import('./account/AccountSettingsPage')),
  page('/me_setting_delete', () => import('./account/DeleteAccountPage')),
  page('/me_setting_font', () => import('./appearance/ChatFontSizePage')),
  page('/me_setting_young', () => import('./teen/TeenModePage')),
  page('/me_black_list', () => import('./blocked/BlacklistPage')),
];
