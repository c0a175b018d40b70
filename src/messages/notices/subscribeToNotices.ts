import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';

/**
 * Calls `update` whenever the list of notices becomes visible, and for each notice that arrives while the
 * list is visible. At other times, banners and notifications announce new notices.
 */
export function subscribeToNotices(services: Services, channel: ChannelKey, update: () => void): Disposer {
  return services.device.lifecycle.whileVisible(() => {
    update();
    return imOf(services).openChats.add(channel, { onNewMessages: update, onMessageRefreshed: update });
  });
}

/** Whether the user can see the list of notices. Notices that load while the list is hidden stay unread. */
export const isListVisible = (services: Services, channel: ChannelKey): boolean =>
  imOf(services).openChats.of(channel).length > 0;
