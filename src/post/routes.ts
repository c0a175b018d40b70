/*
 * Maps each post route to a dynamic import, so page modules load on demand.
 */
import { page } from '@/app/navigation/page';

export const postRoutes = [
  page('/community_publish', () => import('./publish/PublishPage')),
  page('/community_post_image', () => import('./page/PostDetailPage')),
  page('/community_post_video', () => import('./video/VideoPostPage')),
];
