import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { RouteArguments } from '@/app/navigation/routeTable';

/** From anywhere, also from the page of another user. */
export const openUserPage = (user: RouteArguments<'/user_user_home'>) =>
  openNamedRoute('/user_user_home', user);
