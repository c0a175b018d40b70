import { ConnectError } from '@connectrpc/connect';

export interface HttpRequest extends RequestInit {
  /** Browsers don't let a page set these two headers, so the app's host sets them. */
  referer?: string;
  userAgent?: string;
}

export class HttpError extends Error {
  constructor(
    readonly status: number,
    url: string,
  ) {
    super(`HTTP ${status} for ${url}`);
  }
}

const TOO_MANY_REQUESTS = 429;

/** Whether a failed request can succeed later: the server was unreachable, overloaded or failing. */
export const isTemporaryFailure = (error: unknown): boolean =>
  error instanceof TypeError ||
  error instanceof ConnectError ||
  (error instanceof HttpError && (error.status >= 500 || error.status === TOO_MANY_REQUESTS));

/**
 * Public Wi-Fi networks answer every request with their login page and status 200 until the user has logged
 * in.
 */
export const isLoginPage = (type: string | null) => type?.startsWith('text/html') ?? false;

const REPLY_TIMEOUT_MS = 10_000;

/** Whether the server of a media file can be reached, even if the file no longer exists there. */
export async function isMediaServerReachable(url: string): Promise<boolean> {
  const firstByte = {
    headers: { range: 'bytes=0-0' },
    cache: 'no-store',
    signal: AbortSignal.timeout(REPLY_TIMEOUT_MS),
  } as const;
  const response = await fetch(url, firstByte).catch(() => undefined);
  if (!response) return false;
  if (response.ok) return !isLoginPage(response.headers.get('content-type'));
  return !isTemporaryFailure(new HttpError(response.status, url));
}

/** Like `fetch`, but the request goes through the app's host, which forwards it to `url`. */
export function request(url: string, { referer, userAgent, ...init }: HttpRequest = {}): Promise<Response> {
  return fetch(proxyUrl(url, { referer, userAgent }), init);
}

/**
 * Returns a URL on the app's host, which forwards the request to `url`. Video players can also use this URL
 * as their source.
 */
export function proxyUrl(url: string, { referer, userAgent }: HttpRequest = {}): string {
  const query = new URLSearchParams({ url });
  if (referer) query.set('referer', referer);
  if (userAgent) query.set('user-agent', userAgent);
  return `/fetch?${query}`;
}
