import { observable, runInAction } from 'mobx';
import { texts } from '@/app/texts/texts';

type Names = Readonly<Record<string, string>>;

const names = observable.box<Names | undefined>(undefined, { deep: false });
let _loading: Promise<void> | undefined;

const loadEnglishNames = () =>
  import('./englishNames.json').then(
    ({ default: table }) => runInAction(() => names.set(table)),
    () => {
      _loading = undefined;
    },
  );

/**
 * Translates the Chinese name of a country, province or city into the app's language. Profiles and the server
 * only use the Chinese names. Until the translations are loaded, this returns the Chinese name; then the
 * views re-render. Different regions can have the same Chinese name, such as São Paulo and Saint Paul. Pass
 * the code to tell them apart.
 */
export function regionName(name: string, code = ''): string {
  if (texts.language === 'zh' || !name) return name;
  _loading ??= loadEnglishNames();
  const englishNames = names.get();
  return englishNames?.[`${name}/${code}`] ?? englishNames?.[name] ?? name;
}
