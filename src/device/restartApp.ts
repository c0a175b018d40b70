import { isHostReachable } from './connectivity';

/**
 * Reloads the app after some of its code has failed to load, because some browsers never request that code
 * again. Returns false if the host can't be reached: a reload would then replace the app with the browser's
 * error page.
 */
export async function restartApp(): Promise<boolean> {
  const isReachable = await isHostReachable();
  if (isReachable) location.reload();
  return isReachable;
}
