import { Code, type ConnectError as RpcStatusError } from '@connectrpc/connect';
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

/** Tells the user about a call that failed for good, and ends the session when the server says it is over. */
export function reportRpcError(error: RpcStatusError): void {
  const { session, ui } = apiEnvironment();
  if (session.loggingOut || isNoNews(error)) return;

  const key = TEXT_KEYS[error.code];
  const text = key ? ui.text(key) : error.rawMessage || ui.text('errorOccurred');
  if (error.code === Code.Unauthenticated && !endSession(text)) return;
  if (isBan(error) && endSession(text)) return;
  ui.toast(text, { duration: 2000, modal: true });
}

/** A proxy's complaint, or a call that we gave up on ourselves: in the words of the host or of the browser side. */
function isNoNews({ code, rawMessage }: RpcStatusError): boolean {
  if (code === Code.Unknown) return rawMessage.includes('HTTP');
  if (code !== Code.DeadlineExceeded) return false;
  return rawMessage.includes('Deadline exceeded') || rawMessage.includes('the operation timed out');
}

function isBan({ code, rawMessage }: RpcStatusError): boolean {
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
