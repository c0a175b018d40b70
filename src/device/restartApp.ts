import { hostAnswers } from './connectivity';

/**
 * Reloads the app after some of its code has failed to load, because not every browser requests that code again.
 * Returns false if the host can't be reached: a reload would then replace the app with the browser's error page.
 */
export async function restartApp(): Promise<boolean> {
  const isReachable = await hostAnswers();
  if (isReachable) location.reload();
  return isReachable;
}
