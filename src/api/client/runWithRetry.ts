import { Code, ConnectError as RpcStatusError } from '@connectrpc/connect';

/** The wait before the second and the third attempt. */
const WAITS = [150, 400];

/** What transports say when a connection broke under a call, as opposed to the server refusing it. */
const BROKEN_CONNECTION = [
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

/** Runs one RPC, up to three times while it fails for a passing transport problem. The last error is thrown. */
export async function runWithRetry<T>(call: () => Promise<T>): Promise<T> {
  for (const wait of WAITS) {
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
  if (!(error instanceof RpcStatusError)) return isRetryableTransportError(String(error));
  if (error.code === Code.Canceled || error.code === Code.DeadlineExceeded) return false;
  return isRetryableTransportError(error.code === Code.Unavailable ? error.rawMessage : String(error));
}

export function isRetryableTransportError(text: string): boolean {
  const lowerCase = text.toLowerCase();
  return BROKEN_CONNECTION.some((phrase) => lowerCase.includes(phrase));
}
