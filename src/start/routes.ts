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
  // Always the first: it comes with the app itself.
  page('/other_splash', async () => ({ default: SplashPage })),
  page('/', () => import('@/root/RootPage')),
  page('/other_main', () => import('@/root/RootPage')),
];

/** As the subsystems register them. */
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

/** The gallery of the user interface is no page of the app. */
type Unregistered = Exclude<RouteName, (typeof pages)[number]['name'] | '/dev_gallery'>;

/** Every page of the app. A route without one is a type error. */
export const routes: [Unregistered] extends [never] ? typeof pages : { unregistered: Unregistered } = pages;
