import { observable, runInAction } from 'mobx';
import { SingleFlight } from '@/app/SingleFlight';
import { texts } from '@/app/texts/texts';

type Names = Readonly<Record<string, string>>;

/**
 * Maps the Chinese names of regions to English names. Some keys also contain a region code. Undefined until
 * the names are loaded.
 */
const englishNames = observable.box<Names | undefined>(undefined, { deep: false });
const loadingNames = new SingleFlight(async () => {
  const { default: table } = await import('./englishNames.json');
  runInAction(() => englishNames.set(table));
});

/**
 * Loads the English names early, so that pages don't show the Chinese names first. After a failure, the next
 * call tries again.
 */
export function preloadRegionNames(): void {
  const isNeeded = texts.language !== 'zh' && !englishNames.get();
  if (isNeeded) loadingNames.run().catch(() => {});
}

/**
 * Translates the Chinese name of a country, province or city into the app's language. Returns the Chinese
 * name until the translations are loaded.
 *
 * Pass the region code if several regions have the same Chinese name, such as São Paulo and Saint Paul.
 */
export function regionName(name: string, code = ''): string {
  if (texts.language === 'zh' || !name) return name;
  const names = englishNames.get();
  if (!names) preloadRegionNames();
  return names?.[`${name}/${code}`] ?? names?.[name] ?? name;
}
