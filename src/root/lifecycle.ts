import { TrackOnline } from '@/api/client/track';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { refreshTimeLabels } from '@/app/timeLabels';
import { dropDeadConnections } from '@/device/connectivity';
import { isAppVisible } from '@/device/lifecycle';

/** Connections that have been idle for longer than this may be broken. */
const STALE_CONNECTION_MS = 120_000;

/**
 * Pauses services when the app goes to the background, and resumes them when it returns. Returns a disposer.
 */
export function trackLifecycle(services: Services): () => void {
  const { device, im, push, notifications, reportError } = services;
  let pausedAt: number | undefined;
  const pause = () => {
    pausedAt = Date.now();
    void mutationQueueOf(services).flush();
    im.onAppPaused({ keepConnection: push.needsLocalNotifications });
  };
  const resume = (since: number) => {
    pausedAt = undefined;
    // After a short pause, for example when the user switches between windows, the connections still work.
    if (Math.abs(Date.now() - since) > STALE_CONNECTION_MS) void dropDeadConnections();
    refreshTimeLabels();
    im.onAppResumed();
    reportPosition(services).catch(reportError);
  };
  // If the previous user was logged out while the app was
  // in the background, instant messaging is still paused.
  im.onAppResumed();
  return device.lifecycle.listen((state) => {
    // A visible window counts as active even without the focus.
    const isVisible = isAppVisible(state);
    if (isVisible && pausedAt !== undefined) resume(pausedAt);
    else if (!isVisible && pausedAt === undefined) pause();
    else return;
    notifications.setBadge(im.totalUnread).catch(reportError);
  });
}

/** Updates the position, because the user may have moved while the app was in the background. */
async function reportPosition({ location }: Services): Promise<void> {
  if (await location.checkPermission({ mayAsk: false })) await location.locate();
  await TrackOnline.saveDataWithProvinceCode();
}
