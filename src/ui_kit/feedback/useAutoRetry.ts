import { useEffect, useRef } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';

/**
 * Tries again by itself what has failed: once the line is back, and at once when the user comes back to it. The view
 * offers to do so meanwhile.
 */
export function useAutoRetry(hasFailed: boolean, retry: () => unknown): void {
  const latest = useRef(retry);
  latest.current = retry;
  const hadFailed = useRef(false);
  useEffect(() => {
    // The effects of what is covered end, and begin anew when it is seen again.
    if (hasFailed && hadFailed.current) void latest.current();
    hadFailed.current = hasFailed;
    return hasFailed ? retryOnReconnect(() => void latest.current()) : undefined;
  }, [hasFailed]);
}
