import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { RouteArguments } from '@/app/navigation/routeTable';

export const openUserPage = (user: RouteArguments<'/user_user_home'>) =>
  openNamedRoute('/user_user_home', user);
