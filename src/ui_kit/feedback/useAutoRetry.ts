import { useEffect, useRef } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';

/** Retries what has failed when the phone is online again, and when the user returns to the page. */
export function useAutoRetry(hasFailed: boolean, retry: () => unknown): void {
  const latestRetry = useRef(retry);
  latestRetry.current = retry;
  const hadFailed = useRef(false);
  useEffect(() => {
    // When another page has covered this one, React runs the effect again although `hasFailed` is the same.
    if (hasFailed && hadFailed.current) void latestRetry.current();
    hadFailed.current = hasFailed;
    return hasFailed ? retryOnReconnect(() => void latestRetry.current()) : undefined;
  }, [hasFailed]);
}
