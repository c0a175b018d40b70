import { TrackOnline } from '@/api/client/track';
import { choicesOf } from '@/app/choices/Choices';
import type { Services } from '@/app/services';
import type { AppState } from '@/device/lifecycle';

/** Takes the app to the background and back; answers with the way to stop. */
export function followLifecycle(services: Services): () => void {
  const { device, im, push, notifications, reportError } = services;
  let away = false;
  const onAppLifecycleChanged = (state: AppState) => {
    if ((state === 'hidden' || state === 'paused') && !away) {
      away = true;
      void choicesOf(services).flush();
      im.onAppPaused({ keepConnection: push.notifiesItself });
    } else if (state === 'resumed' && away) {
      away = false;
      im.onAppResumed();
      TrackOnline.saveDataWithProvinceCode().catch(reportError);
    } else {
      return;
    }
    notifications.setBadge(im.totalUnread).catch(reportError);
  };
  return device.lifecycle.listen(onAppLifecycleChanged);
}
