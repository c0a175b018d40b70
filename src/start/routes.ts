import { accountRoutes } from '@/account/routes';
import { page } from '@/app/navigation/page';
import type { RouteName } from '@/app/navigation/routeTable';
import { chatRoutes } from '@/chat/routes';
import { cityRoutes } from '@/city/routes';
import { feedRoutes } from '@/feed/routes';
import { mapRoutes } from '@/map/routes';
import { meRoutes } from '@/me/routes';
import { mediaRoutes } from '@/media/routes';
import { messagesRoutes } from '@/messages/routes';
import { paidRoutes } from '@/paid/routes';
import { postRoutes } from '@/post/routes';
import { profileRoutes } from '@/profile/routes';
import { reportRoutes } from '@/report/routes';
import { settingsRoutes } from '@/settings/routes';
import { websiteRoutes } from '@/ui_kit/website/routes';
import { SplashPage } from './SplashPage';

const appRoutes = [
  // This page is shown first, so its code is loaded with the app instead of on demand.
  page('/other_splash', async () => ({ default: SplashPage })),
  page('/', () => import('@/root/RootPage')),
  page('/other_main', () => import('@/root/RootPage')),
];

const pages = [
  ...appRoutes,
  ...accountRoutes,
  ...chatRoutes,
  ...cityRoutes,
  ...feedRoutes,
  ...mapRoutes,
  ...mediaRoutes,
  ...meRoutes,
  ...messagesRoutes,
  ...paidRoutes,
  ...postRoutes,
  ...reportRoutes,
  ...settingsRoutes,
  ...profileRoutes,
  ...websiteRoutes,
];

/** Only development builds include the component gallery. */
type Unregistered = Exclude<RouteName, (typeof pages)[number]['name'] | '/dev_gallery'>;

/** All pages of the app. The type check fails if a route has no page. */
export const routes: [Unregistered] extends [never] ? typeof pages : { unregistered: Unregistered } = pages;
