import { page } from '@/app/navigation/page';

export const mapRoutes = [
  page('/other_common_map_choose', () => import('./places/MapChooserPage')),
  page('/other_common_map_show', () => import('./places/MapViewerPage')),
];
