import { HttpError, type HttpRequest, isLoginPage, proxyUrl } from './http';

/**
 * Downloads a file without storing it in the browser's HTTP cache, because the app can't clear that cache at
 * a logout. Rejects if no data arrives for `idleTimeoutMs`.
 */
export const download = (url: string, request: HttpRequest, idleTimeoutMs: number): Promise<Blob> =>
  receive(proxyUrl(url, request), idleTimeoutMs, { name: url.split('?', 1)[0]!, isPrivate: true });

/** Downloads a file of the app itself, such as a script, into the browser's HTTP cache. */
export const downloadAppFile = (url: string, idleTimeoutMs: number): Promise<Blob> =>
  receive(url, idleTimeoutMs, { name: url, isPrivate: false });

/**
 * Calls `onIdle` unless `restart` is called in time. This detects connections that have died without an
 * error.
 */
class IdleTimer {
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly timeoutMs: number,
    private readonly onIdle: () => void,
  ) {
    this.restart();
  }

  restart(): void {
    this.stop();
    this.timer = setTimeout(this.onIdle, this.timeoutMs);
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}

/**
 * The timers of downloads that belong to the app itself. These downloads may have to wait for others, so the
 * progress of any download restarts their timers.
 */
const appFileTimers = new Set<IdleTimer>();

interface DownloadOptions {
  /** The URL without its query string, for error messages. */
  name: string;
  /** Keeps the file out of the browser's HTTP cache. */
  isPrivate: boolean;
}

function receive(url: string, idleTimeoutMs: number, { name, isPrivate }: DownloadOptions): Promise<Blob> {
  return new Promise((resolve, reject) => {
    // Use XMLHttpRequest instead of `fetch`. With `fetch`, JavaScript would have to handle every chunk to
    // report the progress, and scrolling would stutter.
    const request = new XMLHttpRequest();
    request.open('GET', url);
    if (isPrivate) request.setRequestHeader('cache-control', 'no-store');
    request.responseType = 'blob';
    const timer = new IdleTimer(idleTimeoutMs, () => request.abort());
    if (!isPrivate) appFileTimers.add(timer);
    request.onprogress = () => {
      timer.restart();
      for (const appFileTimer of appFileTimers) appFileTimer.restart();
    };
    const fail = () => reject(new TypeError('The download was interrupted'));
    request.onload = () => {
      if (request.status !== 200) reject(new HttpError(request.status, name));
      else if (isLoginPage(request.getResponseHeader('content-type')) || request.response.size === 0) fail();
      else resolve(request.response);
    };
    request.onerror = request.onabort = fail;
    request.onloadend = () => {
      appFileTimers.delete(timer);
      timer.stop();
    };
    request.send();
  });
}

interface UploadOptions {
  headers?: Record<string, string>;
  onProgress?(sentBytes: number, totalBytes: number): void;
  signal?: AbortSignal;
}

/**
 * The object store refused an upload. `date` is the time on the store's clock, so that callers can detect a
 * wrong clock on the phone.
 */
export class UploadRefusal extends Error {
  constructor(
    message: string,
    readonly date: string,
  ) {
    super(message);
  }
}

const UPLOAD_IDLE_TIMEOUT_MS = 60_000;

/**
 * Uploads a file to the object store. Rejects unless the store accepts it. If the connection fails, the error
 * is a TypeError, as with `fetch`.
 */
export function upload(
  url: string,
  file: Blob,
  { headers = {}, onProgress, signal }: UploadOptions = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    // Use XMLHttpRequest, because fetch doesn't report the progress of an upload.
    const request = new XMLHttpRequest();
    request.open('PUT', proxyUrl(url));
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    const abort = (reason: unknown) => {
      reject(reason);
      request.abort();
    };
    const timer = new IdleTimer(UPLOAD_IDLE_TIMEOUT_MS, () => abort(new TypeError('The upload has stalled')));
    request.upload.onprogress = ({ loaded, total }) => {
      timer.restart();
      onProgress?.(loaded, total);
    };
    const fail = () => reject(new TypeError('The upload was interrupted'));
    request.onload = () => {
      if (request.status < 200 || request.status >= 300)
        reject(new UploadRefusal(describeRefusal(request), request.getResponseHeader('date') ?? ''));
      else if (isLoginPage(request.getResponseHeader('content-type'))) fail();
      else resolve();
    };
    request.onerror = fail;
    const onSignal = () => abort(signal?.reason);
    signal?.addEventListener('abort', onSignal);
    request.onloadend = () => {
      timer.stop();
      // The signal may live as long as the session. A listener left on it would keep the file in memory.
      signal?.removeEventListener('abort', onSignal);
    };
    request.send(file);
  });
}

const describeRefusal = ({ status, responseText }: XMLHttpRequest) =>
  `The upload was refused: HTTP ${status} ${responseText.slice(0, 200)}`;
