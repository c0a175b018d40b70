import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { isMediaServerReachable } from '@/device/http';

/** A video that gets no data for this long may wait forever, because its connection has silently broken. */
const STALL_TIMEOUT_MS = 15_000;

interface ConnectionHandlers {
  /** Whether the video should be playing, but waits for data. */
  isStalled(): boolean;
  reload(): void;
}

/**
 * Calls `reload` if a video has failed or stalled because of its connection, as soon as the server can be
 * reached. Returns a disposer. A reloaded video needs a new watcher.
 */
export function watchConnection(
  player: Pick<HTMLVideoElement, 'src' | 'error' | 'addEventListener'>,
  { isStalled, reload }: ConnectionHandlers,
): () => void {
  const watcher = new AbortController();
  const { signal } = watcher;
  let stallTimer: ReturnType<typeof setTimeout>;
  const restartStallTimer = () => {
    clearTimeout(stallTimer);
    stallTimer = setTimeout(reloadIfStalled, STALL_TIMEOUT_MS);
  };
  const reloadIfStalled = async () => {
    if (!isStalled()) return;
    const isReachable = await isMediaServerReachable(player.src);
    if (signal.aborted || !isStalled()) return;
    if (isReachable) reload();
    // Otherwise, the browser retries by itself.
    else restartStallTimer();
  };
  const onError = async () => {
    // If the server can be reached, the video itself is broken, and a retry wouldn't help.
    if ((await isMediaServerReachable(player.src)) || signal.aborted) return;
    const cancelRetry = retryOnReconnect(reload);
    signal.addEventListener('abort', cancelRetry);
  };

  player.addEventListener('waiting', restartStallTimer, { signal });
  player.addEventListener('progress', restartStallTimer, { signal });
  player.addEventListener('error', onError, { signal });
  restartStallTimer();
  // The video may have failed before this function was called.
  if (player.error) void onError();
  return () => {
    clearTimeout(stallTimer);
    watcher.abort();
  };
}
