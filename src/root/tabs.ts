import type { RootTab } from '@/app/navigation/RootTab';
import { cityTab } from '@/city/cityTab';
import { homeTab } from '@/map/homeTab';
import { messagesTab } from '@/messages/messagesTab';

const load = () => import('./EmptyTab');

/** The root screen's tabs, from left to right. */
export const rootTabs: readonly RootTab[] = [
  homeTab,
  cityTab,
  { label: 'posts', icon: 'post', load: () => import('@/feed/page/CommunityPage') },
  messagesTab,
  { label: 'meTab', icon: 'me', load },
];
