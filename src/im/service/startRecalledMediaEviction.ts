import { mediaHosts } from '@/app/addresses';
import type { Services } from '@/app/services';
import type { ImEvents } from '@/im/client/messages/ImEvents';
import { isOpened, type MessageRecord } from '@/im/client/store/records';
import { FlameContent } from '@/im/contents';
import { imageCacheKeyFromUrl } from '@/ui_kit/images/imageCacheKeyFromUrl';

const MEDIA_URLS = new RegExp(`${mediaHosts.chat}/[\\w./@-]+`, 'g');

/**
 * Deletes the cached files of recalled messages and of opened snaps (photos that can be viewed only once).
 */
export function startRecalledMediaEviction({ device, reportError }: Services, events: ImEvents): void {
  events.messageRefreshed.add('recalled media', (message) => {
    if (!shouldEvict(message)) return;
    // The quoted message isn't recalled, so its files must stay.
    const withoutQuote = JSON.stringify({ ...message.body, reply: undefined });
    for (const [url] of withoutQuote.matchAll(MEDIA_URLS)) {
      void device.mediaCache.remove(imageCacheKeyFromUrl(url)!).catch(reportError);
    }
  });
}

const shouldEvict = (message: MessageRecord) =>
  message.extra.revoke || (message.type === FlameContent.type && isOpened(message));
