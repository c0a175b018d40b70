import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';

/**
 * Updates a visible list now and with each new notice. While the list is covered or the app is hidden, new
 * notices are announced instead, and the list is updated when the user returns.
 */
export function subscribeToNotices(services: Services, channel: ChannelKey, update: () => void): Disposer {
  return services.device.lifecycle.whileVisible(() => {
    update();
    return imOf(services).openChats.add(channel, { onNewMessages: update, onMessageRefreshed: update });
  });
}

/** Whether the list is visible. Otherwise, loaded notices must not be marked as read. */
export const isListVisible = (services: Services, channel: ChannelKey): boolean =>
  imOf(services).openChats.of(channel).length > 0;
