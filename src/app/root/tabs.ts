/*
 * Defines the root screen's tabs, each with a `load` function that imports its page's code on
 * demand.
 */
import { messagesTab } from '@/messages/messagesTab';
import type { RootTab } from './RootTab';

/**
 * Shared by three tabs; `TabView` remembers loaded pages by tab, not by this function.
 */
const load = () => import('./EmptyTab');

/** The root screen's tabs, from left to right. */
export const rootTabs: readonly RootTab[] = [
  { label: 'text00020', icon: 'map', load },
  { label: 'text01055', icon: 'near', load },
  { label: 'text00022', icon: 'post', load: () => import('@/feed/page/CommunityPage') },
  messagesTab,
  { label: 'text00023', icon: 'me', load },
];
