/*
 * Pairs four paths with their page modules, each behind a dynamic import inside its loader.
 */
import { page } from '@/app/navigation/page';

export const meRoutes = [
  page('/me_friend_list', () => import('./friends/FriendsPage')),
  page('/me_foot_history', () => import('./footprints/FootprintsPage')),
  page('/me_me_like', () => import('./likes/LikedPostsPage')),
  page('/me_me_visit', () => import('./visitors/VisitorsPage')),
];
