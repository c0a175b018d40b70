import type { RootTab } from '@/app/navigation/RootTab';

export const homeTab: RootTab = {
  label: 'home',
  icon: 'map',
  load: () => import('./home/HomePage'),
  underBar: true,
};
