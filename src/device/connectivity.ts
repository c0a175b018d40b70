export type NetworkKind = 'wifi' | 'mobile' | 'ethernet' | 'bluetooth' | 'other' | 'none';

const kinds: Record<string, NetworkKind> = {
  wifi: 'wifi',
  cellular: 'mobile',
  ethernet: 'ethernet',
  bluetooth: 'bluetooth',
};

/** The types of the phone's current networks, or "none". */
export async function networkKinds(): Promise<readonly NetworkKind[]> {
  if (!navigator.onLine && !(await isHostReachable())) return ['none'];
  const { connection } = navigator as { connection?: { type?: string } };
  return [kinds[connection?.type ?? ''] ?? 'other'];
}

/**
 * Whether the app's host responds. The host can be reachable even without a network, because it may run on
 * this machine or be connected over USB.
 */
export const isHostReachable = (signal?: AbortSignal) =>
  fetch('/', { method: 'HEAD', cache: 'no-store', signal }).then(
    ({ ok }) => ok,
    () => false,
  );

/** Browsers open at most this many connections to a host. */
const MAX_CONNECTIONS = 6;
const REPLY_TIMEOUT_MS = 2000;

/**
 * Makes the browser replace dead connections. Routers silently drop idle ones, and requests on them would
 * hang for minutes. This function sends a request over each connection, and aborts the requests that get no
 * quick reply.
 */
export async function dropDeadConnections(): Promise<void> {
  await Promise.all(
    Array.from({ length: MAX_CONNECTIONS }, () => isHostReachable(AbortSignal.timeout(REPLY_TIMEOUT_MS))),
  );
}

/** Calls `listener` once when the phone is online again. Returns a disposer. */
export function onceOnline(listener: () => void): () => void {
  window.addEventListener('online', listener, { once: true });
  return () => window.removeEventListener('online', listener);
}
