import { makeAutoObservable, runInAction } from 'mobx';
import type chinese from './zh.json';

export type Language = 'zh' | 'en';
export type TextKey = keyof typeof chinese;

const tables: Record<Language, () => Promise<{ default: Record<string, string> }>> = {
  zh: () => import('./zh.json'),
  en: () => import('./en.json'),
};

/** The app's translations. Only the current language is loaded at first. All languages have the same keys. */
class Texts {
  language: Language = 'zh';
  private table: Record<string, string> = {};
  private requestedLanguage: Language = 'zh';

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Loads a language's translations. Views that call `t` then re-render. */
  async use(language: Language) {
    this.requestedLanguage = language;
    const { default: table } = await tables[language]();
    if (this.requestedLanguage !== language) return;
    runInAction(() => {
      this.language = language;
      this.table = table;
    });
  }

  /** Loads all languages, so that the user can change the language without waiting. */
  preload(): void {
    for (const load of Object.values(tables)) load().catch(() => {});
  }

  find(key: string) {
    return this.table[key] ?? key;
  }
}

export const texts = new Texts();

type Values = { [name in 'x' | 'y' | 'z']?: string | number };

/** Returns the translation of a key, and replaces "@x", "@y" and "@z" with the values. */
export function t(key: TextKey, values: Values = {}): string {
  return texts.find(key).replace(/@([xyz])/g, (found, name: keyof Values) => String(values[name] ?? found));
}

/** Returns the translation of `one` if the count is 1, otherwise that of `many`. "@x" is the count. */
export const tCount = (count: number, one: TextKey, many: TextKey) =>
  t(count === 1 ? one : many, { x: count });
