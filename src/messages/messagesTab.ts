import type { RootTab } from '@/app/root/RootTab';

export const messagesTab: RootTab = {
  label: 'text00012',
  icon: 'chat',
  load: () => import('./MessagesPage'),
  badge: ({ im }) => im.totalUnread,
  onDoubleTap: async (services) =>
    (await import('./MessagesController')).messagesOf(services)?.showNextUnread(),
};
