import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { Composer } from './Composer';

export class MessageActions {
  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
    private readonly composer: Composer,
  ) {}

  /** Removes a message for all participants. */
  async recall(message: MessageRecord): Promise<void> {
    if (!message.messageId) return;
    const state = await this.context.im.mutations.recall(message);
    if (state === 'pending') showToast(t('notRecalledYet'));
  }

  /** Deletes a message for this user only. */
  async delete({ clientMsgNo }: MessageRecord): Promise<void> {
    const { im } = this.context;
    // The message may have reached the server since its menu was opened.
    const message = this.messages.get(clientMsgNo);
    if (message?.messageId) await im.mutations.delete(message);
    else await im.messages.deleteWithClientMsgNo(clientMsgNo);
  }

  /** Clears the chat on all of the user's devices. If the server refuses, all messages stay. */
  async clearAll(): Promise<void> {
    const { im, channel, services } = this.context;
    const clearOnServer = (newestSeq: number) =>
      mutationQueueOf(services).mutate('clearing', channel.channelId, { to: newestSeq });
    await new BlockingAction(services.reportError).run(async () => {
      const newestSeq = await im.messages.getMaxMessageSeq(channel);
      const hasMessagesOnServer = newestSeq > 0;
      if (hasMessagesOnServer && !(await clearOnServer(newestSeq))) return;
      await im.messages.clearChannelMessages(channel, newestSeq);
      showToast(t('chatCleared'));
    });
  }

  async resend({ clientMsgNo }: MessageRecord): Promise<void> {
    if (!this.findFailed(clientMsgNo)) return;
    if (!(await showConfirmDialog({ title: t('resendMessage') }))) return;
    if (!(await this.composer.ensureCanSend())) return;
    // The message may have been resent or deleted in the meantime.
    const message = this.findFailed(clientMsgNo);
    if (message) await this.context.im.messages.resend(message);
  }

  /**
   * Marks a snap (a photo that can be viewed only once) as viewed. Resolves to false if the user may no
   * longer view it.
   */
  openSnap(message: MessageRecord): Promise<boolean> {
    return this.context.im.snaps.open(message);
  }

  private findFailed(clientMsgNo: string): MessageRecord | undefined {
    const message = this.messages.get(clientMsgNo);
    return message?.status === MessageStatus.failed ? message : undefined;
  }
}
