/*
 * Maps the paths of the messages section to their pages. Dynamic imports let a page's module load
 * when its loader runs, not together with this table.
 */
import { page } from '@/app/navigation/page';

/**
 * Three routes share this module. Its pages are named exports, so each route wraps its own as
 * `default`.
 */
const systemNotices = () => import('./notices/SystemNoticesPage');

export const messagesRoutes = [
  page('/convo_message_main', () => import('./MessagesPage')),
  page('/convo_message_search', () => import('./search/MessageSearchPage')),
  page('/convo_message_belike', () => import('./notices/LikesPage')),
  page('/convo_message_fans', () => import('./notices/NewFansPage')),
  page('/convo_message_reply', () => import('./notices/RepliesPage')),
  page('/convo_message_visit', () => import('./visitors/VisitorsPage')),
  page('/convo_message_admin', async () => ({ default: (await systemNotices()).OfficialNoticesPage })),
  page('/convo_message_notify', async () => ({ default: (await systemNotices()).ReviewNoticesPage })),
  page('/convo_message_call', async () => ({ default: (await systemNotices()).SparkleNoticesPage })),
];
