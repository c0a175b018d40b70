/*
 * Maps the community path to a page that is imported on demand.
 */
import { page } from '@/app/navigation/page';

export const feedRoutes = [page('/community_community_main', () => import('./page/CommunityPage'))];
