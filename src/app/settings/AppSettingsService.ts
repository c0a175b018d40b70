import { makeAutoObservable, runInAction } from 'mobx';
import type { KeyValueStore } from '../stores/KeyValueStore';
import { type Language, texts } from '../texts/texts';

export type ThemeMode = 'system' | 'light' | 'dark';

/** Font sizes are in units of 1/375 of the screen width. */
export const DEFAULT_CHAT_FONT_SIZE = 14;

/** The phone's own settings. */
export interface SystemSettings {
  readonly isDark: boolean;
  onDarkChange(listener: (isDark: boolean) => void): unknown;
  /** A language tag such as "zh-CN". */
  readonly language: string;
}

/** The stored value of each theme mode. */
const themeCodes: Record<ThemeMode, string> = { system: '0', light: '1', dark: '2' };

function themeModeOf(code: string): ThemeMode {
  const modes = Object.keys(themeCodes) as ThemeMode[];
  return modes.find((mode) => themeCodes[mode] === code) ?? 'system';
}

/**
 * The app's theme, its language and the size of chat texts. Theme
 * and language follow the phone until the user chooses others.
 */
export class AppSettingsService {
  themeMode: ThemeMode;
  /** Undefined while the app follows the phone's language. */
  chosenLanguage?: Language;
  chatFontSize: number;
  private isSystemDark: boolean;

  constructor(
    private readonly store: KeyValueStore,
    private readonly system: SystemSettings,
  ) {
    this.themeMode = themeModeOf(store.getString('theme_code'));
    this.chosenLanguage = asLanguage(store.getString('language_code'));
    const size = store.getDouble('chat_font_size');
    this.chatFontSize = size > 0 ? size : DEFAULT_CHAT_FONT_SIZE;
    this.isSystemDark = system.isDark;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    system.onDarkChange((isDark) =>
      runInAction(() => {
        this.isSystemDark = isDark;
      }),
    );
  }

  get isDark(): boolean {
    return this.themeMode === 'system' ? this.isSystemDark : this.themeMode === 'dark';
  }

  /** Must complete before the first screen renders. */
  async loadTexts(): Promise<void> {
    await texts.use(this.chosenLanguage ?? asLanguage(this.system.language) ?? 'zh');
  }

  setThemeMode(mode: ThemeMode): Promise<unknown> {
    this.themeMode = mode;
    return this.store.setString('theme_code', themeCodes[mode]);
  }

  /** Pass undefined to follow the phone's language. */
  async setLanguage(language: Language | undefined): Promise<void> {
    this.chosenLanguage = language;
    // Store the language before its translations load. If the user chooses another language in the meantime,
    // the later choice must be stored last.
    const stored = language
      ? this.store.setString('language_code', language)
      : this.store.remove('language_code');
    await Promise.all([stored, this.loadTexts()]);
  }

  setChatFontSize(size: number): Promise<unknown> {
    this.chatFontSize = size;
    return this.store.setDouble('chat_font_size', size);
  }
}

const asLanguage = (code: string): Language | undefined =>
  (['zh', 'en'] as const).find((language) => code.startsWith(language));
