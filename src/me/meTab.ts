/*
 * Describes the tab named 'me'; its page and its controller code are imported on demand, so the
 * tab can be registered without loading either of them.
 */
import type { RootTab } from '@/app/navigation/RootTab';
import type { Services } from '@/app/services';

const loadMe = () => import('./main/MeController');
const refresh = async (services: Services) => (await loadMe()).meOf(services).refresh();

export const meTab: RootTab = {
  label: 'meTab',
  name: 'me',
  load: () => import('./main/MePage'),
  preload: async (services) => (await loadMe()).meOf(services).preload(),
  onSelected: refresh,
  onAppResumed: refresh,
  scrollToTop: async (services) => (await loadMe()).meOf(services).scrollToTop(),
};
