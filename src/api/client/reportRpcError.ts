import { Code, ConnectError } from '@connectrpc/connect';
import { apiEnvironment } from './environment';

/** Failures with a text of ours; for all others the server's own message is written for the user. */
const TEXT_KEYS: Partial<Record<Code, string>> = {
  [Code.Canceled]: 'requestAborted',
  [Code.DeadlineExceeded]: 'requestTimedOut',
  [Code.Aborted]: 'requestAborted',
  [Code.Unimplemented]: 'featureUnavailable',
  [Code.Unavailable]: 'serviceUnavailable',
  [Code.Unauthenticated]: 'loginExpired',
};

/** Pages say themselves that they lack something: one word about the whole is enough, until the server answers. */
let isOutageTold = false;

export function recordReply(): void {
  isOutageTold = false;
}

/** The refusals that were told since the user last asked for something. */
const shownErrors = new Set<string>();

/** Whoever has tapped for a call hears why it is refused, however late. */
export function recordCall(): void {
  if (apiEnvironment().ui.isTouched) shownErrors.clear();
}

/** Tells the user about a call that failed for good, and ends the session when the server says it is over. */
export function reportRpcError(error: ConnectError, isAwaited = false): void {
  const { session, ui } = apiEnvironment();
  if (session.loggingOut) return;
  const text = textOf(error);
  if (isBan(error) && endSession(text)) return;
  if (error.code === Code.Unauthenticated && !endSession(text)) return;
  const isWaiting = isAwaited || ui.isWaiting;
  if (!isWaiting && !isNews(error, text)) return;
  shownErrors.add(text);
  isOutageTold = isUnreached(error);
  // Whoever does something else meanwhile goes on with it.
  ui.toast(text, { durationMs: 2000, modal: isWaiting && !isOutageTold });
}

/**
 * To somebody who doesn't wait for it: pages try again by themselves. That no answer came concerns only who uses the app,
 * and a refusal he hears once.
 */
function isNews(error: ConnectError, text: string): boolean {
  const { isTouched } = apiEnvironment().ui;
  if (isGivenUp(error)) return false;
  return isUnreached(error) ? isTouched && !isOutageTold : isTouched || !shownErrors.has(text);
}

function textOf(error: ConnectError): string {
  const { ui } = apiEnvironment();
  // Its words are a sign to all clients, hence Chinese for every reader.
  if (isBan(error) && ui.language !== 'zh') return ui.text('accountSuspended');
  const key = TEXT_KEYS[isUnreached(error) ? Code.Unavailable : error.code];
  return key ? ui.text(key) : error.rawMessage || ui.text('errorOccurred');
}

const isUnreached = (error: ConnectError) => error.code === Code.Unavailable || isProxyTalk(error);

/** Something on the way has answered in place of the server. */
const isProxyTalk = ({ code, rawMessage }: ConnectError) =>
  code === Code.Unknown && rawMessage.includes('HTTP');

/** By ourselves: in the words of the host or of the browser side. */
const isGivenUp = ({ code, rawMessage }: ConnectError) =>
  code === Code.DeadlineExceeded && /Deadline exceeded|the operation timed out/.test(rawMessage);

/** Nobody knows whether the call went through: it was given up, on this side or on the way. */
export const isTimeout = (error: unknown): boolean =>
  error instanceof ConnectError && error.code === Code.DeadlineExceeded;

/** The server has looked at the call and said no. */
export const isRefusal = (error: ConnectError): boolean =>
  !isProxyTalk(error) && !notRefusals.has(error.code);

const notRefusals = new Set([
  Code.Canceled,
  Code.DeadlineExceeded,
  Code.Unavailable,
  Code.Unimplemented,
  Code.Internal,
]);

/** The server may say something else when it is asked again: once it is reached, or the user has logged in. */
export const isUnanswered = (error: ConnectError): boolean =>
  isProxyTalk(error) || unanswered.has(error.code);

const unanswered = new Set([Code.Canceled, Code.DeadlineExceeded, Code.Unavailable, Code.Unauthenticated]);

function isBan({ code, rawMessage }: ConnectError): boolean {
  return code === Code.Unknown && rawMessage.includes('禁止使用');
}

/** The session that was ended last. It ends once, however many of its calls are refused. */
let endedToken = '';

/** Logs the user out with a message for the login page; false when there is no session left to end. */
function endSession(message: string): boolean {
  const { session } = apiEnvironment();
  if (!session.token || session.token === endedToken) return false;
  endedToken = session.token;
  session.logout({ message });
  return true;
}
