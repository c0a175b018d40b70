/*
 * Maps the chat routes to their pages, whose code is loaded on demand.
 */
import { page } from '@/app/navigation/page';

export const chatRoutes = [
  page('/convo_convo_person', () => import('./page/PersonChatPage')),
  page('/convo_convo_group', () => import('./page/GroupChatPage')),
  page('/convo_message_service', () => import('./page/SupportChatPage')),
];
