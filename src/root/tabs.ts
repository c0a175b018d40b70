import type { RootTab } from '@/app/navigation/RootTab';
import { cityTab } from '@/city/cityTab';
import { homeTab } from '@/map/homeTab';
import { meTab } from '@/me/meTab';
import { messagesTab } from '@/messages/messagesTab';

/** The root screen's tabs, from left to right. */
export const rootTabs: readonly RootTab[] = [
  homeTab,
  cityTab,
  { label: 'posts', name: 'post', load: () => import('@/feed/page/CommunityPage') },
  messagesTab,
  meTab,
];
