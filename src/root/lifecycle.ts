import { TrackOnline } from '@/api/client/track';
import { choicesOf } from '@/app/choices/Choices';
import type { Services } from '@/app/services';
import { renewDayLabels } from '@/app/timeLabels';
import { dropDeadConnections } from '@/device/connectivity';
import { type AppState, isSeen } from '@/device/lifecycle';

/** In ms: connections that have rested for longer may be dead. */
const LONG_AWAY = 120_000;

/** Takes the app to the background and back; answers with the way to stop. */
export function followLifecycle(services: Services): () => void {
  const { currentUser, device, im, location, push, notifications, reportError } = services;
  let leftAt: number | undefined;
  /** Whoever comes back may be somewhere else by now. */
  const tellWhere = async () => {
    if (await location.check({ mayAsk: false })) await location.locate();
    await TrackOnline.saveDataWithProvinceCode();
  };
  const onAppLifecycleChanged = (state: AppState) => {
    if ((state === 'hidden' || state === 'paused') && leftAt === undefined) {
      leftAt = Date.now();
      void choicesOf(services).flush();
      im.onAppPaused({ keepConnection: push.notifiesItself });
    } else if (isSeen(state) && leftAt !== undefined) {
      // A window may be seen again beside another one in which its user works on.
      if (Math.abs(Date.now() - leftAt) > LONG_AWAY) void dropDeadConnections();
      leftAt = undefined;
      renewDayLabels();
      im.onAppResumed();
      tellWhere().catch(reportError);
      // A membership may have ended since, and nobody tells of that.
      if (currentUser.isVip) currentUser.refreshMemberInfo().catch(reportError);
    } else {
      return;
    }
    notifications.setBadge(im.totalUnread).catch(reportError);
  };
  // The last account may have left while the app was away: its return was news to nobody.
  im.onAppResumed();
  return device.lifecycle.listen(onAppLifecycleChanged);
}
