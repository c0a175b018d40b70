import { page } from '@/app/navigation/page';

export const profileRoutes = [page('/user_user_home', () => import('./home/UserHomePage'))];
