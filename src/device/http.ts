export interface HttpRequest extends RequestInit {
  /** Browsers don't let a page set these two headers, so the host sets them. */
  referer?: string;
  userAgent?: string;
}

/** The server answered with an error status. */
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
  (error instanceof HttpError && (error.status >= 500 || error.status === TOO_MANY_REQUESTS));

/**
 * Public Wi-Fi networks answer every request with their login page and status 200 until the user has logged
 * in.
 */
const isLoginPage = (type: string | null) => type?.startsWith('text/html') ?? false;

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

/** Like `fetch`, for the product's servers. The request goes through the host. */
export function request(url: string, { referer, userAgent, ...init }: HttpRequest = {}): Promise<Response> {
  return fetch(proxyUrl(url, { referer, userAgent }), init);
}

/**
 * Returns the URL under which the host forwards a request to `url`. Video players can use it as their source.
 */
export function proxyUrl(url: string, { referer, userAgent }: HttpRequest = {}): string {
  const query = new URLSearchParams({ url });
  if (referer) query.set('referer', referer);
  if (userAgent) query.set('user-agent', userAgent);
  return `/fetch?${query}`;
}

/**
 * Downloads a file without storing it in the browser's HTTP cache, which a logout can't clear. Rejects if no
 * data arrives for `idleTimeoutMs`.
 */
export const download = (url: string, headers: HttpRequest, idleTimeoutMs: number): Promise<Blob> =>
  receive(proxyUrl(url, headers), idleTimeoutMs, { name: url.split('?', 1)[0]!, isPrivate: true });

/** Downloads a file of the app itself, such as a script, into the browser's HTTP cache. */
export const downloadAppFile = (url: string, idleTimeoutMs: number): Promise<Blob> =>
  receive(url, idleTimeoutMs, { name: url, isPrivate: false });

/**
 * The app's own files may have to wait for other downloads, so progress of any download restarts their
 * timers.
 */
const timerRestarts = new Set<() => void>();

interface DownloadOptions {
  /** The URL in error messages, without its signature. */
  name: string;
  /** Keeps the file out of the browser's HTTP cache. */
  isPrivate: boolean;
}

function receive(url: string, idleTimeoutMs: number, { name, isPrivate }: DownloadOptions): Promise<Blob> {
  return new Promise((resolve, reject) => {
    // Unlike fetch, XMLHttpRequest reports progress without handling every chunk in JavaScript. Scrolling
    // stays smooth.
    const get = new XMLHttpRequest();
    get.open('GET', url);
    if (isPrivate) get.setRequestHeader('cache-control', 'no-store');
    get.responseType = 'blob';
    let timer: ReturnType<typeof setTimeout> | undefined;
    const restartTimer = () => {
      clearTimeout(timer);
      timer = setTimeout(() => get.abort(), idleTimeoutMs);
    };
    if (!isPrivate) timerRestarts.add(restartTimer);
    get.onprogress = () => {
      restartTimer();
      for (const restart of timerRestarts) restart();
    };
    const fail = () => reject(new TypeError('The download was interrupted'));
    get.onload = () => {
      if (get.status !== 200) reject(new HttpError(get.status, name));
      else if (isLoginPage(get.getResponseHeader('content-type')) || get.response.size === 0) fail();
      else resolve(get.response);
    };
    get.onerror = get.onabort = fail;
    get.onloadend = () => {
      timerRestarts.delete(restartTimer);
      clearTimeout(timer);
    };
    restartTimer();
    get.send();
  });
}

interface Upload {
  headers?: Record<string, string>;
  onProgress?(sentBytes: number, totalBytes: number): void;
  signal?: AbortSignal;
}

/** The object store refused an upload. `date` is the store's time. */
export class UploadRefusal extends Error {
  constructor(
    message: string,
    readonly date: string,
  ) {
    super(message);
  }
}

/** Uploads a file to the object store. Rejects unless the store accepts it. */
export function upload(
  url: string,
  file: Blob,
  { headers = {}, onProgress, signal }: Upload = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    // fetch doesn't report the progress of an upload.
    const put = new XMLHttpRequest();
    put.open('PUT', proxyUrl(url));
    for (const [name, value] of Object.entries(headers)) put.setRequestHeader(name, value);
    put.upload.onprogress = ({ loaded, total }) => onProgress?.(loaded, total);
    const fail = () => reject(new Error('The upload was interrupted'));
    put.onload = () => {
      if (put.status < 200 || put.status >= 300)
        reject(new UploadRefusal(describeRefusal(put), put.getResponseHeader('date') ?? ''));
      else if (isLoginPage(put.getResponseHeader('content-type'))) fail();
      else resolve();
    };
    put.onerror = fail;
    put.onabort = () => reject(signal?.reason);
    // The signal may live as long as the session. A listener left on it would keep the file in memory.
    const abort = () => put.abort();
    signal?.addEventListener('abort', abort);
    put.onloadend = () => signal?.removeEventListener('abort', abort);
    put.send(file);
  });
}

const describeRefusal = ({ status, responseText }: XMLHttpRequest) =>
  `The upload was refused: HTTP ${status} ${responseText.slice(0, 200)}`;
