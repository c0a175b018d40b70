import { page } from '@/app/navigation/page';

export const chatRoutes = [page('/convo_convo_person', () => import('./page/PersonChatPage'))];
