import type { RootTab } from '@/app/navigation/RootTab';
import type { Services } from '@/app/services';

const loadMe = () => import('./main/Me');
const arrive = async (services: Services) => (await loadMe()).meOf(services).arrive();

export const meTab: RootTab = {
  label: 'meTab',
  icon: 'me',
  load: () => import('./main/MePage'),
  preload: loadMe,
  onSelected: arrive,
  onAppResumed: arrive,
  scrollToTop: async (services) => (await loadMe()).meOf(services).scrollToTop?.(),
};
