import { makeAutoObservable, runInAction } from 'mobx';
import type { KeyValueStore } from '../stores/KeyValueStore';
import { type Language, texts } from '../texts/texts';

export type ThemeMode = 'system' | 'light' | 'dark';

/** What the phone itself is set to. */
export interface SystemSettings {
  readonly isDark: boolean;
  onDarkChange(listener: (isDark: boolean) => void): unknown;
  /** As in "zh-CN". */
  readonly language: string;
}

const themeCodes: Record<ThemeMode, string> = { system: '0', light: '1', dark: '2' };

/** How the app looks: its theme, its language and the size of chat texts, as chosen or as the phone has them. */
export class AppSettingsService {
  themeMode: ThemeMode;
  /** Missing: the phone's language. */
  chosenLanguage?: Language;
  chatFontSize: number;
  private phoneIsDark: boolean;

  constructor(
    private readonly store: KeyValueStore,
    private readonly phone: SystemSettings,
  ) {
    const theme = store.getString('theme_code');
    this.themeMode = theme === '1' ? 'light' : theme === '2' ? 'dark' : 'system';
    this.chosenLanguage = asLanguage(store.getString('language_code'));
    const size = store.getDouble('chat_font_size');
    this.chatFontSize = size > 0 ? size : 14;
    this.phoneIsDark = phone.isDark;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    phone.onDarkChange((isDark) =>
      runInAction(() => {
        this.phoneIsDark = isDark;
      }),
    );
  }

  get isDark(): boolean {
    return this.themeMode === 'system' ? this.phoneIsDark : this.themeMode === 'dark';
  }

  /** The texts must be there before the first screen is drawn. */
  async loadTexts(): Promise<void> {
    await texts.use(this.chosenLanguage ?? asLanguage(this.phone.language) ?? 'zh');
  }

  setThemeMode(mode: ThemeMode): Promise<unknown> {
    this.themeMode = mode;
    return this.store.setString('theme_code', themeCodes[mode]);
  }

  /** Without a language the app follows the phone's. */
  async setLanguage(language: Language | undefined): Promise<void> {
    this.chosenLanguage = language;
    // In the order of the choices, however long their texts take to arrive.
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
