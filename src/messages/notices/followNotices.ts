import type { Ending } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';

/**
 * Updates an open list now and with each new notice. On a phone that was put away nobody sees the list: what comes then
 * is announced, and waits for the user's return.
 */
export function followNotices(services: Services, channel: ChannelKey, update: () => void): Ending {
  return services.device.lifecycle.whileSeen(() => {
    update();
    return imOf(services).openChats.add(channel, { onNewMessages: update, onMessageRefreshed: update });
  });
}
