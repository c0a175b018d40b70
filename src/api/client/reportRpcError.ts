import { Code, type ConnectError } from '@connectrpc/connect';
import { apiEnvironment } from './environment';
import { isBan, isUnreachable } from './rpcErrors';
import { shownErrors } from './shownErrors';

/** The app has its own texts for these errors. For all others, the server's message is shown. */
const TEXT_KEYS: Partial<Record<Code, string>> = {
  [Code.Canceled]: 'requestAborted',
  [Code.DeadlineExceeded]: 'requestTimedOut',
  [Code.Aborted]: 'requestAborted',
  [Code.Unimplemented]: 'featureUnavailable',
  [Code.Unavailable]: 'serviceUnavailable',
};

/**
 * Shows the error of a failed call to the user, and logs the user out if the server has ended the session. If
 * the user isn't waiting for the call, errors that they have already seen aren't shown again.
 */
export function reportRpcError(error: ConnectError, { isUserAction = false } = {}): void {
  const { session, ui } = apiEnvironment();
  if (session.loggingOut) return;
  const isLoggedIn = session.token !== '';
  const message = textOf(error);
  if (isBan(error) && isLoggedIn) {
    // Don't show a toast, because the login page shows the reason.
    session.logout({ message });
    return;
  }
  if (error.code === Code.Unauthenticated) {
    if (!isLoggedIn) return;
    session.logout({ message });
  }
  const isWaiting = isUserAction || ui.isWaiting;
  if (!isWaiting && !shownErrors.isNews(error, message)) return;
  shownErrors.add(error, message);
  // If the server can't be reached, don't block the page, so that the user can continue with other things.
  ui.toast(message, { durationMs: 2000, modal: isWaiting && !isUnreachable(error) });
}

function textOf(error: ConnectError): string {
  const { session, ui } = apiEnvironment();
  if (error.code === Code.Unauthenticated) return session.expiryMessage;
  // The server always sends this message in Chinese, because clients identify a ban by its text.
  if (isBan(error) && ui.language !== 'zh') return ui.text('accountSuspended');
  const key = TEXT_KEYS[isUnreachable(error) ? Code.Unavailable : error.code];
  return key ? ui.text(key) : error.rawMessage || ui.text('errorOccurred');
}
