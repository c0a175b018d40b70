import { page } from '@/app/navigation/page';

export const profileRoutes = [
  page('/user_user_home', () => import('./home/UserHomePage')),
  page('/me_edit_profile', () => import('./edit/ProfileEditPage')),
];
