/*
 * Describes the messages tab to the app's navigation. Its page, stores and controller are imported
 * inside the callbacks, so their code is requested only when a callback runs.
 */
import type { RootTab } from '@/app/navigation/RootTab';
import type { Services } from '@/app/services';

const loadSparkles = async (services: Services) =>
  (await import('./sparkle/RunningSparkles')).runningSparklesOf(services).load();

export const messagesTab: RootTab = {
  label: 'messages',
  name: 'chat',
  load: () => import('./MessagesPage'),
  preload: async (services) =>
    (await import('./conversations/ConversationList')).conversationsOf(services).load(),
  badge: ({ im }) => im.totalUnread,
  onSelected: loadSparkles,
  onAppResumed: loadSparkles,
  onDoubleTap: async (services) =>
    (await import('./MessagesController')).messagesOf(services).showNextUnread(),
  // Does nothing while the controller has no scroller.
  scrollToTop: async (services) =>
    (await import('./MessagesController')).messagesOf(services).scroller?.scrollTo(0),
};
