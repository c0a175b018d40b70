import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';

/**
 * Updates a list that can be seen now and with each new notice. Under another page, or on a phone that was put away,
 * nobody sees it: what comes then is announced, and waits for the user's return.
 */
export function subscribeToNotices(services: Services, channel: ChannelKey, update: () => void): Disposer {
  return services.device.lifecycle.whileSeen(() => {
    update();
    return imOf(services).openChats.add(channel, { onNewMessages: update, onMessageRefreshed: update });
  });
}

/** Who has gone on before the list came has read nothing of it. */
export const isListSeen = (services: Services, channel: ChannelKey): boolean =>
  imOf(services).openChats.of(channel).length > 0;
