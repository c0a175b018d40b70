import type { RootTab } from '@/app/navigation/RootTab';

const loadMe = () => import('./main/Me');

export const meTab: RootTab = {
  label: 'meTab',
  icon: 'me',
  load: () => import('./main/MePage'),
  prepare: loadMe,
  onChosen: async (services) => (await loadMe()).meOf(services).arrive(),
  scrollToTop: async (services) => (await loadMe()).meOf(services).scrollToTop?.(),
};
