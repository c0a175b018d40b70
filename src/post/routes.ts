import { page } from '@/app/navigation/page';

const loadPage = () => import('./page/PostDetailPage');

export const postRoutes = [
  page('/community_post_image', loadPage),
  // A video's post can be read, liked and discussed here as well; its cover leads to the player.
  page('/community_post_video', loadPage),
];
