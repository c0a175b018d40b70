import type { RootTab } from '@/app/navigation/RootTab';
import HomePage from './home/HomePage';

/** The tab that is shown first. Its code isn't loaded on demand, but together with the root screen. */
export const homeTab: RootTab = {
  label: 'home',
  name: 'map',
  load: async () => ({ default: HomePage }),
  extendsUnderBar: true,
};
