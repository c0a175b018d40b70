import { navigator } from '@/app/navigation/Navigator';
import { texts } from '@/app/texts/texts';
import { loadPostponedChineseFont } from '@/app/theme/chineseFont';
import { prefetchScreens } from '@/media/prefetchScreens';
import { preloadRegionNames } from '@/regions/regionName';
import { loadIconSources, preloadPictures } from '@/ui_kit/images/assets';

/**
 * `navigator.pages.preloadAll` loads the files of all pages that have a route. These files also contain most
 * screens without a route, but not the following ones.
 */
const separateScreens = [
  () => import('@/feed/share/openPostShare'),
  () => import('@/people/alias/AliasPage'),
];

/** Loads the rest of the app, so that pages open immediately and work offline. */
export async function preloadApp(): Promise<void> {
  // The profile page loads first, because most screens contain avatars that open it.
  navigator.pages.preload('/user_user_home');
  preloadRegionNames();
  // Placeholders replace pictures that can't be loaded, so they must be available offline.
  preloadPictures('assets/source/placehold_light.svg', 'assets/source/placehold_dark.svg');
  // The icons load before the pages, all in one request. Otherwise each page would request its own.
  await loadIconSources().catch(() => {});
  await navigator.pages.preloadAll();
  prefetchScreens(separateScreens);
  texts.preload();
  await loadPostponedChineseFont();
}
