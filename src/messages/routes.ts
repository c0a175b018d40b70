import { page } from '@/app/navigation/page';

export const messagesRoutes = [page('/convo_message_main', () => import('./MessagesPage'))];
