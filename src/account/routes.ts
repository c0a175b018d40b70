import { page } from '@/app/navigation/page';

export const accountRoutes = [page('/login_login_main', () => import('./SignedOutPage'))];
