/**
 * Shows the errors of API calls to the user. Pages retry automatically, so the same error can occur many
 * times. Therefore it is shown again only after the user has tapped something, or after the server was
 * reachable in the meantime.
 */
import { Code, type ConnectError } from '@connectrpc/connect';
import { apiEnvironment } from './environment';
import { isBan, isClientTimeout, isUnreachable } from './rpcErrors';

/** The app has its own texts for these errors. For all others, the server's message is shown. */
const TEXT_KEYS: Partial<Record<Code, string>> = {
  [Code.Canceled]: 'requestAborted',
  [Code.DeadlineExceeded]: 'requestTimedOut',
  [Code.Aborted]: 'requestAborted',
  [Code.Unimplemented]: 'featureUnavailable',
  [Code.Unavailable]: 'serviceUnavailable',
};

/**
 * True after the user was told that the server can't be reached.
 * The message isn't repeated until the server answers again.
 */
let isOutageReported = false;

export function recordReply(): void {
  isOutageReported = false;
}

/** Error messages that the user has already seen since they last tapped something. */
const shownErrors = new Set<string>();

/**
 * Called at the start of each API call. If the user has just tapped something, an error that they have
 * already seen may be shown again.
 */
export function recordCall(): void {
  if (apiEnvironment().ui.hasJustTapped) shownErrors.clear();
}

/**
 * Shows the error of a failed call to the user, and logs the user out if the server has ended the session.
 */
export function reportRpcError(error: ConnectError, { isUserAction = false } = {}): void {
  const { session, ui } = apiEnvironment();
  if (session.loggingOut) return;
  const text = textOf(error);
  if (isBan(error) && hasOpenSession()) {
    // Don't show a toast, because the login page shows the reason.
    logOut(text);
    return;
  }
  if (error.code === Code.Unauthenticated) {
    if (!hasOpenSession()) return;
    logOut(text);
  }
  const isWaiting = isUserAction || ui.isWaiting;
  if (!isWaiting && !isWorthReporting(error, text)) return;
  shownErrors.add(text);
  const isOutage = isUnreachable(error);
  isOutageReported ||= isOutage;
  // If the server can't be reached, don't block the page, so that the user can continue with other things.
  ui.toast(text, { durationMs: 2000, modal: isWaiting && !isOutage });
}

/**
 * Whether to show an error to a user who isn't waiting for this call. Pages retry automatically, so the same
 * error isn't shown again and again.
 */
function isWorthReporting(error: ConnectError, text: string): boolean {
  const { hasJustTapped } = apiEnvironment().ui;
  if (isClientTimeout(error)) return false;
  if (isUnreachable(error)) return hasJustTapped && !isOutageReported;
  return hasJustTapped || !shownErrors.has(text);
}

function textOf(error: ConnectError): string {
  const { session, ui } = apiEnvironment();
  if (error.code === Code.Unauthenticated) return session.expiryMessage;
  // The server always sends this message in Chinese, because clients identify a ban by its text.
  if (isBan(error) && ui.language !== 'zh') return ui.text('accountSuspended');
  const key = TEXT_KEYS[isUnreachable(error) ? Code.Unavailable : error.code];
  return key ? ui.text(key) : error.rawMessage || ui.text('errorOccurred');
}

/**
 * The token of the last session that the app has ended. All pending calls of that session fail, but the user
 * must be logged out only once.
 */
let endedToken = '';

function hasOpenSession(): boolean {
  const { token } = apiEnvironment().session;
  return token !== '' && token !== endedToken;
}

function logOut(message: string): void {
  const { session } = apiEnvironment();
  endedToken = session.token;
  session.logout({ message });
}
