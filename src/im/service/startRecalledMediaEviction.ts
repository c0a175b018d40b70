import { mediaHosts } from '@/app/addresses';
import type { Services } from '@/app/services';
import type { ImEvents } from '@/im/client/messages/ImEvents';
import { isOpened, type MessageRecord } from '@/im/client/store/records';
import { FlameContent } from '@/im/contents';
import { imageCacheKeyFromUrl } from '@/ui_kit/images/imageCacheKeyFromUrl';

const addresses = new RegExp(`${mediaHosts.chat}/[\\w./@-]+`, 'g');

/** Pictures, voices and videos that were recalled or burnt leave this phone, too. */
export function startRecalledMediaEviction({ device, reportError }: Services, events: ImEvents): void {
  events.messageRefreshed.add('gone media', (message) => {
    if (!isGone(message)) return;
    // What it answers still stands.
    const own = JSON.stringify({ ...message.body, reply: undefined });
    for (const [address] of own.matchAll(addresses)) {
      void device.mediaCache.remove(imageCacheKeyFromUrl(address)!).catch(reportError);
    }
  });
}

const isGone = (message: MessageRecord) =>
  message.extra.revoke || (message.type === FlameContent.type && isOpened(message));
