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

  constructor() {
    makeAutoObservable<this, 'table'>(this, { table: true });
  }

  /** Views that call `t` draw themselves anew in the new language once its table is there. */
  async use(language: Language) {
    const { default: table } = await tables[language]();
    runInAction(() => {
      this.language = language;
      this.table = table;
    });
  }

  find(key: string) {
    return this.table[key] ?? key;
  }
}

export const texts = new Texts();

/** The text of a key, with "@x" and "@y" replaced by the arguments. */
export function t(key: TextKey, values: { x?: string | number; y?: string | number } = {}): string {
  return texts.find(key).replace(/@([xy])/g, (found, name: 'x' | 'y') => String(values[name] ?? found));
}
