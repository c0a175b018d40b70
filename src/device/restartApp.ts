import { hostAnswers } from './connectivity';

/**
 * Starts the app anew, which is the surest way to code that once failed to come: not every browser asks for it again.
 * Answers false while the host is out of reach: the browser would show its own error in the app's place.
 */
export async function restartApp(): Promise<boolean> {
  const isThere = await hostAnswers();
  if (isThere) location.reload();
  return isThere;
}
