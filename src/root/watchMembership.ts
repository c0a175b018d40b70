import { MINUTE_MS } from '@/app/dates';
import type { Services } from '@/app/services';

const CHECK_INTERVAL_MS = 5 * MINUTE_MS;

/**
 * While the app is visible, checks regularly whether the user's membership has ended, because the server
 * doesn't report that. Otherwise, the app would show that the user is incognito when they no longer are.
 * Returns a disposer.
 */
export function watchMembership({ currentUser, device, reportError }: Services): () => void {
  const check = () => {
    if (currentUser.isVip) currentUser.refreshMemberInfo().catch(reportError);
  };
  return device.lifecycle.whileVisible(() => {
    check();
    const timer = setInterval(check, CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  });
}
