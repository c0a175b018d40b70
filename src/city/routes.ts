/*
 * Maps route names to the pages of the City area. Each page sits behind a dynamic import, so its
 * module is loaded on demand and not together with this table.
 */
import { page } from '@/app/navigation/page';

/**
 * Callers open these pages by name through `openNamedRoute`, so renaming a path means changing its
 * callers too.
 */
export const cityRoutes = [
  page('/nearby_nearby_main', () => import('./main/CityTabPage')),
  page('/nearby_change_city', () => import('./region/RegionSwitcherPage')),
  page('/nearby_nearby_users', () => import('./users/ActiveUsersPage')),
  page('/nearby_nearby_feed', () => import('./feed/CityFeedPage')),
  page('/nearby_club_list', () => import('./places/list/PlaceListPage')),
  page('/nearby_club_index', () => import('./places/home/PlacePage')),
  page('/nearby_club_create', () => import('./places/form/PlaceCreatePage')),
  page('/nearby_club_update', () => import('./places/form/PlaceEditPage')),
];
