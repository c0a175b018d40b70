/*
 * Pairs the path of each profile page with a callback that imports the page's module.
 */
import { page } from '@/app/navigation/page';

export const profileRoutes = [
  page('/user_user_home', () => import('./home/UserHomePage')),
  page('/user_user_post', () => import('./posts/UserPostsPage')),
  page('/me_edit_profile', () => import('./edit/ProfileEditPage')),
];
