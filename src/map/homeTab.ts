import type { RootTab } from '@/app/root/RootTab';

export const homeTab: RootTab = {
  label: 'home',
  icon: 'map',
  load: () => import('./home/HomePage'),
  underBar: true,
};
