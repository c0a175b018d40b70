import type { RootTab } from '@/app/navigation/RootTab';

export const messagesTab: RootTab = {
  label: 'messages',
  icon: 'chat',
  load: () => import('./MessagesPage'),
  prepare: async (services) =>
    (await import('./conversations/ConversationList')).conversationsOf(services).load(),
  badge: ({ im }) => im.totalUnread,
  onChosen: async (services) => (await import('./sparkle/SparkleCallers')).sparkleCallersOf(services).load(),
  onDoubleTap: async (services) =>
    (await import('./MessagesController')).messagesOf(services).showNextUnread(),
  scrollToTop: async (services) =>
    (await import('./MessagesController')).messagesOf(services).scroller?.scrollTo(0),
};
