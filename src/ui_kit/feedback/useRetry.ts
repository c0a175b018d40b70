import { useEffect, useRef } from 'react';
import { onceReachable } from '@/api/client/untilReachable';

/** Tries again by itself what has failed, once the line is back; the view offers to do so meanwhile. */
export function useRetry(hasFailed: boolean, retry: () => unknown): void {
  const latest = useRef(retry);
  latest.current = retry;
  useEffect(() => (hasFailed ? onceReachable(() => void latest.current()) : undefined), [hasFailed]);
}
