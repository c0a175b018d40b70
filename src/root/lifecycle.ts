import { TrackOnline } from '@/api/client/track';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { refreshTimeLabels } from '@/app/timeLabels';
import { dropDeadConnections } from '@/device/connectivity';
import { isSeen } from '@/device/lifecycle';

/** In ms: connections that have rested for longer may be dead. */
const LONG_AWAY = 120_000;

/** Takes the app to the background and back; answers with the way to stop. */
export function trackLifecycle(services: Services): () => void {
  const { currentUser, device, im, location, push, notifications, reportError } = services;
  let leftAt: number | undefined;
  const leave = () => {
    leftAt = Date.now();
    void mutationQueueOf(services).flush();
    im.onAppPaused({ keepConnection: push.needsLocalNotifications });
  };
  /** Whoever comes back may be somewhere else by now. */
  const tellWhere = async () => {
    if (await location.checkPermission({ mayAsk: false })) await location.locate();
    await TrackOnline.saveDataWithProvinceCode();
  };
  const comeBack = (since: number) => {
    leftAt = undefined;
    // A window may be seen again beside another one in which its user works on.
    if (Math.abs(Date.now() - since) > LONG_AWAY) void dropDeadConnections();
    refreshTimeLabels();
    im.onAppResumed();
    tellWhere().catch(reportError);
    // A membership may have ended since, and nobody tells of that.
    if (currentUser.isVip) currentUser.refreshMemberInfo().catch(reportError);
  };
  // The last account may have left while the app was away: its return was news to nobody.
  im.onAppResumed();
  return device.lifecycle.listen((state) => {
    // A window beside another one is seen as well, and one that was closed is hidden.
    if (isSeen(state) === (leftAt === undefined)) return;
    if (leftAt === undefined) leave();
    else comeBack(leftAt);
    notifications.setBadge(im.totalUnread).catch(reportError);
  });
}
