/*
 * Declares one route, whose page module loads only when the arrow function is called.
 */
import { page } from '@/app/navigation/page';

export const websiteRoutes = [page('/other_common_website', () => import('./InAppWebPage'))];
