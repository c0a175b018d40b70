import { Code, ConnectError } from '@connectrpc/connect';

export const isUnreachable = (error: ConnectError) => error.code === Code.Unavailable || isProxyError(error);

/** Whether a proxy has answered instead of the server. */
const isProxyError = ({ code, rawMessage }: ConnectError) =>
  code === Code.Unknown && rawMessage.includes('HTTP');

/** Whether the call was ended by the timeout of the browser or the host, not by the server. */
export const isClientTimeout = ({ code, rawMessage }: ConnectError) =>
  code === Code.DeadlineExceeded && /Deadline exceeded|the operation timed out/.test(rawMessage);

/** Whether the call has timed out. The server may or may not have executed it. */
export const isTimeout = (error: unknown): boolean =>
  error instanceof ConnectError && error.code === Code.DeadlineExceeded;

/** Whether the server has received the request and refused it. */
export const isRefusal = (error: ConnectError): boolean =>
  !isProxyError(error) && !notRefusalCodes.has(error.code);

const notRefusalCodes = new Set([
  Code.Canceled,
  Code.DeadlineExceeded,
  Code.Unavailable,
  Code.Unimplemented,
  Code.Internal,
]);

/**
 * Whether the same call may succeed later, when the server can be reached or the user has logged in again.
 */
export const isUnanswered = (error: ConnectError): boolean =>
  isProxyError(error) || unansweredCodes.has(error.code);

const unansweredCodes = new Set([
  Code.Canceled,
  Code.DeadlineExceeded,
  Code.Unavailable,
  Code.Unauthenticated,
]);

/** Whether the server has banned the account. Bans have no error code of their own, only a message. */
export const isBan = ({ code, rawMessage }: ConnectError) =>
  code === Code.Unknown && rawMessage.includes('禁止使用');
