import { accountRoutes } from '@/account/routes';
import { page } from './navigation/page';

const appRoutes = [
  page('/other_splash', () => import('./start/SplashPage')),
  page('/', () => import('./root/RootPage')),
  page('/other_main', () => import('./root/RootPage')),
];

/** Every page of the app, as the subsystems register them. */
export const routes = [...appRoutes, ...accountRoutes];
