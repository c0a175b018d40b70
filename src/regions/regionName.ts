import { observable, runInAction } from 'mobx';
import { SingleFlight } from '@/app/SingleFlight';
import { texts } from '@/app/texts/texts';

type Names = Readonly<Record<string, string>>;

/** Maps Chinese names, some of them with a region code, to English names. Undefined until they are loaded. */
const englishNames = observable.box<Names | undefined>(undefined, { deep: false });
const loadingNames = new SingleFlight(async () => {
  const { default: table } = await import('./englishNames.json');
  runInAction(() => englishNames.set(table));
});

/**
 * Translates the Chinese name of a country, province or city into the app's
 * language. Profiles and the server only use Chinese names. Returns the Chinese name
 * until the translations have loaded; then the views re-render. Pass the region code
 * if several regions have the same Chinese name, such as São Paulo and Saint Paul.
 */
export function regionName(name: string, code = ''): string {
  if (texts.language === 'zh' || !name) return name;
  const names = englishNames.get();
  // If the names can't be loaded, the next call tries again.
  if (!names) loadingNames.run().catch(() => {});
  return names?.[`${name}/${code}`] ?? names?.[name] ?? name;
}
