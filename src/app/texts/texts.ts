import { makeAutoObservable, runInAction } from 'mobx';
import type chinese from './zh.json';

export type Language = 'zh' | 'en';
export type TextKey = keyof typeof chinese;

const tables: Record<Language, () => Promise<{ default: Record<string, string> }>> = {
  zh: () => import('./zh.json'),
  en: () => import('./en.json'),
};

/** The texts of the language in force. Only that language's table is loaded; both tables hold every key. */
class Texts {
  language: Language = 'zh';
  private table: Record<string, string> = {};
  private wanted: Language = 'zh';

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Views that call `t` draw themselves anew in the new language once its table is there. */
  async use(language: Language) {
    this.wanted = language;
    const { default: table } = await tables[language]();
    if (this.wanted !== language) return;
    runInAction(() => {
      this.language = language;
      this.table = table;
    });
  }

  /** Fetches what the user may choose next: the language then changes with his tap. */
  preload(): void {
    for (const load of Object.values(tables)) load().catch(() => {});
  }

  find(key: string) {
    return this.table[key] ?? key;
  }
}

export const texts = new Texts();

type Values = { [name in 'x' | 'y' | 'z']?: string | number };

/** The text of a key, with "@x", "@y" and "@z" replaced by the values. */
export function t(key: TextKey, values: Values = {}): string {
  return texts.find(key).replace(/@([xyz])/g, (found, name: keyof Values) => String(values[name] ?? found));
}
