import type { RootTab } from '@/app/navigation/RootTab';
import HomePage from './home/HomePage';

/** The tab that is shown first. Its code is loaded together with the root screen, not on demand. */
export const homeTab: RootTab = {
  label: 'home',
  name: 'map',
  load: async () => ({ default: HomePage }),
  extendsUnderBar: true,
};
