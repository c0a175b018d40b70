export interface HttpRequest extends RequestInit {
  /** A page can't set these two by itself. */
  referer?: string;
  userAgent?: string;
}

/** An answer that isn't what was asked for. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    path: string,
  ) {
    super(`HTTP ${status} for ${path}`);
  }
}

const TOO_MANY_REQUESTS = 429;

/** Nobody has answered, or somebody who only can't do it now: it may come later. */
export const isUnreached = (error: unknown): boolean =>
  error instanceof TypeError ||
  (error instanceof HttpError && (error.status >= 500 || error.status === TOO_MANY_REQUESTS));

/** Whoever hasn't logged in to a hotel's network gets its page for all that he asks for or sends, and no failure. */
const isPage = (type: string | null) => type?.startsWith('text/html') ?? false;

/** In ms. */
const PATIENCE = 10_000;

/** Whether somebody answers soon who has the file of a player, or knows that there is none. */
export const isInReach = (address: string): Promise<boolean> =>
  fetch(address, {
    headers: { range: 'bytes=0-0' },
    cache: 'no-store',
    signal: AbortSignal.timeout(PATIENCE),
  }).then(
    ({ ok, status, headers }) =>
      !(ok && isPage(headers.get('content-type'))) && !isUnreached(new HttpError(status, address)),
    () => false,
  );

/** Asks one of the product's web addresses through the host. */
export function request(url: string, { referer, userAgent, ...init }: HttpRequest = {}): Promise<Response> {
  return fetch(upstreamAddress(url, { referer, userAgent }), init);
}

/** The same as an address, for a video that plays while it loads. */
export function upstreamAddress(url: string, { referer, userAgent }: HttpRequest = {}): string {
  const query = new URLSearchParams({ url });
  if (referer) query.set('referer', referer);
  if (userAgent) query.set('user-agent', userAgent);
  return `/fetch?${query}`;
}

/**
 * Gets a file, of which the browser keeps no copy: no logout would reach that. Fails when nothing has come for so long
 * (in ms).
 */
export const download = (url: string, headers: HttpRequest, longestSilence: number): Promise<Blob> =>
  receive(upstreamAddress(url, headers), longestSilence, { path: url.split('?', 1)[0], isSecret: true });

/** Of the app's own files, which wait for their turn on a slow line: each begins anew whenever anything comes. */
const waits = new Set<() => void>();

/** The same for the app's own files, which the browser keeps. */
export function receive(
  address: string,
  longestSilence: number,
  { path = address, isSecret = false } = {},
): Promise<Blob> {
  return new Promise((resolve, reject) => {
    // Only the old interface tells that a file comes without handing over each piece, which a scrolling finger feels.
    const get = new XMLHttpRequest();
    get.open('GET', address);
    if (isSecret) get.setRequestHeader('cache-control', 'no-store');
    get.responseType = 'blob';
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(() => get.abort(), longestSilence);
    };
    if (!isSecret) waits.add(wait);
    get.onprogress = () => {
      wait();
      for (const waitAnew of waits) waitAnew();
    };
    const breakOff = () => reject(new TypeError('The download broke off'));
    get.onload = () => {
      if (get.status !== 200) reject(new HttpError(get.status, path));
      else if (isPage(get.getResponseHeader('content-type')) || get.response.size === 0) breakOff();
      else resolve(get.response);
    };
    get.onerror = get.onabort = breakOff;
    get.onloadend = () => {
      waits.delete(wait);
      clearTimeout(timer);
    };
    wait();
    get.send();
  });
}

interface Upload {
  headers?: Record<string, string>;
  onProgress?(sentBytes: number, totalBytes: number): void;
  signal?: AbortSignal;
}

/** The store's own answer, and its time. */
export class UploadRefusal extends Error {
  constructor(
    message: string,
    readonly date: string,
  ) {
    super(message);
  }
}

/** PUTs a file to the object store; fails unless the store took it. */
export function upload(
  url: string,
  file: Blob,
  { headers = {}, onProgress, signal }: Upload = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    // Only the old interface reports how much has left.
    const put = new XMLHttpRequest();
    put.open('PUT', upstreamAddress(url));
    for (const [name, value] of Object.entries(headers)) put.setRequestHeader(name, value);
    put.upload.onprogress = ({ loaded, total }) => onProgress?.(loaded, total);
    const breakOff = () => reject(new Error('The upload broke off'));
    put.onload = () => {
      if (put.status < 200 || put.status >= 300)
        reject(new UploadRefusal(reasonOf(put), put.getResponseHeader('date') ?? ''));
      else if (isPage(put.getResponseHeader('content-type'))) breakOff();
      else resolve();
    };
    put.onerror = breakOff;
    put.onabort = () => reject(signal?.reason);
    // The signal may be there for the whole session: whatever listens to it keeps the file in memory as long.
    const abort = () => put.abort();
    signal?.addEventListener('abort', abort);
    put.onloadend = () => signal?.removeEventListener('abort', abort);
    put.send(file);
  });
}

const reasonOf = ({ status, responseText }: XMLHttpRequest) =>
  `The upload was refused: HTTP ${status} ${responseText.slice(0, 200)}`;
