import { ImMessage } from '@/api/client/im';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import type { ImClient } from '@/im/client/ImClient';
import { isOpened, type MessageRecord, OPENED_SNAP } from '@/im/client/store/records';
import { FlameContent } from '@/im/contents';

/** Snaps are pictures that the receiver can view only once. */
export class Snaps {
  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly im: Pick<ImClient, 'events' | 'messages'>,
  ) {
    im.events.messageRefreshed.add('snaps', (message) => {
      this.deleteOpened(message).catch(services.reportError);
    });
  }

  /**
   * Asks the server for permission to show a snap, and marks the snap as opened. Returns false if the server
   * refuses or can't be reached.
   */
  async open({ channelId, channelType, messageId }: MessageRecord): Promise<boolean> {
    if (!(await ImMessage.flame(channelId, messageId))) return false;
    // The server allows only one view. So show the photo even if the phone can't store that it was opened.
    await this.im.messages
      .saveMessageExtras([{ channelId, channelType, messageId, revoker: OPENED_SNAP }])
      .catch(this.services.reportError);
    return true;
  }

  /** Deletes the photo of an opened snap from this phone. */
  private async deleteOpened(message: MessageRecord): Promise<void> {
    const { body, clientMsgNo } = message;
    if (body.type !== FlameContent.type || !isOpened(message) || (!body.url && !body.localPath)) return;
    await this.im.messages.updateContent(clientMsgNo, { ...body, url: '', localPath: '' });
    if (isLocalPath(body.localPath)) await this.services.device.gallery.removeIfOutside([body.localPath]);
  }
}
