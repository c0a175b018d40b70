/*
 * Connects route names to the pages of the map area. Each `import()` sits in a function, so this
 * table alone doesn't load the pages.
 */
import { page } from '@/app/navigation/page';

export const mapRoutes = [
  page('/map_map_main', () => import('./home/HomePage')),
  page('/map_filter_page', () => import('./filter/FilterPage')),
  page('/me_me_near', () => import('./near/NearbyPage')),
  page('/map_shadow_info', () => import('./pins/PinPage')),
  page('/other_common_map_choose', () => import('./places/MapChooserPage')),
  page('/other_common_map_show', () => import('./places/MapViewerPage')),
];
