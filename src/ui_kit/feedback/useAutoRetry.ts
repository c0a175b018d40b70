import { useEffect, useRef } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';

/** Retries a failed request when the phone is online again, and when the user returns to the page. */
export function useAutoRetry(hasFailed: boolean, retry: () => unknown): void {
  const latestRetry = useRef(retry);
  latestRetry.current = retry;
  const hadFailed = useRef(false);
  useEffect(() => {
    // When the user returns from another page, React runs this effect again although `hasFailed` hasn't
    // changed.
    if (hasFailed && hadFailed.current) void latestRetry.current();
    hadFailed.current = hasFailed;
    return hasFailed ? retryOnReconnect(() => void latestRetry.current()) : undefined;
  }, [hasFailed]);
}
