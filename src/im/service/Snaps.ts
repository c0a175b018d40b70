import { ImMessage } from '@/api/client/im';
import type { Services } from '@/app/services';
import { isLocalPath } from '@/device/files';
import type { MessageRecord } from '@/im/client/store/records';
import { FlameContent } from '@/im/contents';
import type { ImController } from './ImController';

/** Pictures that are seen once, and then are nowhere any more. */
export class Snaps {
  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly im: ImController,
  ) {
    im.events.messageRefreshed.add('snaps', (message) => {
      this.forget(message).catch(services.reportError);
    });
  }

  /** The user is looking at it. It is spent at this moment, whatever becomes of the phone or the network. */
  async burn({ channelId, channelType, messageId }: MessageRecord): Promise<void> {
    await this.im.messages.saveMessageExtras([
      { channelId, channelType, messageId, revoker: '1', needUpload: 1 },
    ]);
    await this.report();
  }

  /** Tells the server of all that it hasn't heard of: after each connect, too. */
  async report(): Promise<void> {
    for (const { channelId, channelType, messageId } of await this.im.messages.getUnreported()) {
      if (!(await ImMessage.flame(channelId, messageId))) return;
      await this.im.messages.saveMessageExtras([{ channelId, channelType, messageId, needUpload: 0 }]);
    }
  }

  /** Here, too, nothing stays by which it could be opened. */
  private async forget({ body, extra, clientMsgNo }: MessageRecord): Promise<void> {
    if (body.type !== FlameContent.type || extra.revoker === '' || (!body.url && !body.localPath)) return;
    await this.im.messages.updateContent(clientMsgNo, { ...body, url: '', localPath: '' }, true);
    if (isLocalPath(body.localPath)) await this.services.device.gallery.removeOthers([body.localPath]);
  }
}
