import { Code, ConnectError } from '@connectrpc/connect';

const RETRY_DELAYS_MS = [150, 400];

/**
 * Phrases in error messages that mean that the connection
 * has failed, not that the server has refused the call.
 */
const BROKEN_CONNECTION_PHRASES = [
  'can therefore be retried',
  'remote end was telling us to stop',
  'streamexception',
  'error connecting',
  'error making call',
  'connection closed',
  'connection reset',
  'connection refused',
  'connection terminated',
  'connection shutting down',
  'goaway',
  'rst_stream',
  'socketexception',
  'broken pipe',
  'timed out waiting for connection',
];

/** Retries a call up to two times if the connection fails. Throws the last error. */
export async function runWithRetry<T>(call: () => Promise<T>): Promise<T> {
  for (const wait of RETRY_DELAYS_MS) {
    try {
      return await call();
    } catch (error) {
      if (!isWorthRetrying(error)) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, wait));
  }
  return call();
}

function isWorthRetrying(error: unknown): boolean {
  if (!(error instanceof ConnectError)) return isRetryableTransportError(String(error));
  if (error.code === Code.Canceled || error.code === Code.DeadlineExceeded) return false;
  return isRetryableTransportError(error.code === Code.Unavailable ? error.rawMessage : String(error));
}

export function isRetryableTransportError(text: string): boolean {
  const lowerCase = text.toLowerCase();
  return BROKEN_CONNECTION_PHRASES.some((phrase) => lowerCase.includes(phrase));
}
