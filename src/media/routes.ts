/*
 * Ties two paths to video pages, each imported on demand.
 */
import { page } from '@/app/navigation/page';

export const mediaRoutes = [
  page('/other_common_video_edit', () => import('./video/VideoEditPage')),
  page('/other_common_video_show', () => import('./player/VideoShowPage')),
];
