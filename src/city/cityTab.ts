/*
 * Describes the City tab for the app's navigation. Page and controller are imported dynamically,
 * so that this definition alone doesn't load either of them.
 */
import type { RootTab } from '@/app/navigation/RootTab';

const loadController = () => import('./main/CityTabController');

export const cityTab: RootTab = {
  label: 'city',
  name: 'near',
  load: () => import('./main/CityTabPage'),
  preload: async (services) => (await loadController()).cityOf(services).restore(),
  onSelected: async (services) => (await loadController()).cityOf(services).refresh(),
  scrollToTop: async (services) => (await loadController()).cityOf(services).scrollToTop(),
};
