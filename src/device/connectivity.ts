export type NetworkKind = 'wifi' | 'mobile' | 'ethernet' | 'bluetooth' | 'other' | 'none';

const kinds: Record<string, NetworkKind> = {
  wifi: 'wifi',
  cellular: 'mobile',
  ethernet: 'ethernet',
  bluetooth: 'bluetooth',
};

/** The kinds of network that the phone has now, "none" when it has none. */
export async function networkKinds(): Promise<readonly NetworkKind[]> {
  if (!navigator.onLine && !(await hostAnswers())) return ['none'];
  const { connection } = navigator as { connection?: { type?: string } };
  return [kinds[connection?.type ?? ''] ?? 'other'];
}

/** The host carries all connections. On a machine without a network, or over a cable, it is there all the same. */
export const hostAnswers = (signal?: AbortSignal) =>
  fetch('/', { method: 'HEAD', cache: 'no-store', signal }).then(
    ({ ok }) => ok,
    () => false,
  );

/** A browser opens so many to one host. */
const CONNECTIONS = 6;
const PATIENCE = 2000;

/**
 * What lies between forgets connections that rest for long, and tells neither end: pictures, videos and uploads would
 * wait for them for minutes. Those that don't answer soon are given up here, and the next ones are new.
 */
export async function dropDeadConnections(): Promise<void> {
  await Promise.all(Array.from({ length: CONNECTIONS }, () => hostAnswers(AbortSignal.timeout(PATIENCE))));
}

/** Calls once when the phone finds a network again, unless the answer is called before. */
export function onceOnline(listener: () => void): () => void {
  window.addEventListener('online', listener, { once: true });
  return () => window.removeEventListener('online', listener);
}
