import { useEffect, useRef } from 'react';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';

/** Retries a failed request when the phone is online again, and when the user returns to the page. */
export function useAutoRetry(hasFailed: boolean, retry: () => unknown): void {
  const latestRetry = useRef(retry);
  latestRetry.current = retry;
  const hadFailed = useRef(false);
  useEffect(() => {
    // React also runs this effect when a hidden page is shown again. In that case, retry the failed request.
    if (hasFailed && hadFailed.current) void latestRetry.current();
    hadFailed.current = hasFailed;
    return hasFailed ? retryOnReconnect(() => void latestRetry.current()) : undefined;
  }, [hasFailed]);
}
