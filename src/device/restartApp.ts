/**
 * Starts the app anew, which is the only way to code that once failed to come: a browser never asks for it again.
 * Answers false while the host is out of reach: the browser would show its own error in the app's place.
 */
export async function restartApp(): Promise<boolean> {
  const answer = await fetch('/', { method: 'HEAD' }).catch(() => undefined);
  if (answer?.ok) location.reload();
  return answer?.ok === true;
}
