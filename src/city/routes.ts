import { page } from '@/app/navigation/page';

export const cityRoutes = [
  page('/nearby_nearby_main', () => import('./main/CityTabPage')),
  page('/nearby_change_city', () => import('./region/RegionSwitcherPage')),
  page('/nearby_nearby_users', () => import('./users/ActiveUsersPage')),
  page('/nearby_nearby_feed', () => import('./feed/CityFeedPage')),
];
