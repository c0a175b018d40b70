import { observable, runInAction } from 'mobx';
import { texts } from '@/app/texts/texts';

type Names = Readonly<Record<string, string>>;

const names = observable.box<Names | undefined>(undefined, { deep: false });
let _loading: Promise<void> | undefined;

/** Regions go by their Chinese names everywhere: so does what people say of where they live. */
const loadEnglish = () =>
  import('./englishNames.json').then(
    ({ default: table }) => runInAction(() => names.set(table)),
    () => {
      _loading = undefined;
    },
  );

/**
 * What a country, province or city is called in the app's language; views that read it are drawn anew when
 * the names have come. Different places share a Chinese name, such as São Paulo and Saint Paul: the code
 * tells them apart.
 */
export function regionName(name: string, code = ''): string {
  if (texts.language === 'zh' || !name) return name;
  _loading ??= loadEnglish();
  const known = names.get();
  return known?.[`${name}/${code}`] ?? known?.[name] ?? name;
}
