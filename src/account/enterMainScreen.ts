import { navigator } from '@/app/navigation/Navigator';
import type { RouteName } from '@/app/navigation/routeTable';
import type { Services } from '@/app/services';

type SessionServices = Pick<Services, 'currentUser'>;

export const showLoginPage = () => navigator.replaceAll('/login_login_main');

export const enterMainScreen = (services: SessionServices) => openWithProfile(services, () => '/');

/** After this time, the app opens with the cached profile instead of waiting for the server. */
const PROFILE_TIMEOUT_MS = 2000;

/**
 * Refreshes the user's profile and then opens a page, unless the server ends the session. Calls `getPage`
 * before and after the refresh, because the page can depend on the profile.
 */
export async function openWithProfile(
  { currentUser }: SessionServices,
  getPage: () => RouteName,
): Promise<void> {
  navigator.pages.preload(getPage());
  const refresh = currentUser.refreshCurrentUserIfSet();
  const timeout = new Promise((resolve) => setTimeout(resolve, PROFILE_TIMEOUT_MS));
  await (currentUser.loggedIn ? Promise.race([refresh, timeout]) : refresh);
  if (currentUser.token && !currentUser.loggingOut) await navigator.replaceAll(getPage());
}
