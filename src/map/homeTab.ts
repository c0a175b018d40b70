import type { RootTab } from '@/app/navigation/RootTab';
import HomePage from './home/HomePage';

/** The first tab: its code comes with the root screen. */
export const homeTab: RootTab = {
  label: 'home',
  icon: 'map',
  load: async () => ({ default: HomePage }),
  extendsUnderBar: true,
};
