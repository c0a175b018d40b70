import { ImMessage } from '@/api/client/im';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import type { ImClient } from '@/im/client/ImClient';
import { isOpened, type MessageRecord } from '@/im/client/store/records';
import { FlameContent } from '@/im/contents';

/** Pictures that are seen once, and then are nowhere any more. */
export class Snaps {
  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly im: Pick<ImClient, 'events' | 'messages'>,
  ) {
    im.events.messageRefreshed.add('snaps', (message) => {
      this.forget(message).catch(services.reportError);
    });
  }

  /**
   * Asks to see one. The server grants it to one phone, once: without its word the picture stays covered.
   * Then it is spent, whatever becomes of the phone.
   */
  async burn({ channelId, channelType, messageId }: MessageRecord): Promise<boolean> {
    if (!(await ImMessage.flame(channelId, messageId))) return false;
    await this.im.messages.saveMessageExtras([{ channelId, channelType, messageId, revoker: '1' }]);
    return true;
  }

  /** Here, too, nothing stays by which it could be opened. */
  private async forget(message: MessageRecord): Promise<void> {
    const { body, clientMsgNo } = message;
    if (body.type !== FlameContent.type || !isOpened(message) || (!body.url && !body.localPath)) return;
    await this.im.messages.updateContent(clientMsgNo, { ...body, url: '', localPath: '' }, true);
    if (isLocalPath(body.localPath)) await this.services.device.gallery.removeIfOutside([body.localPath]);
  }
}
