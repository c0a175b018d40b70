import { ImChannel } from '@/api/client/im';
import { SingleFlight } from '@/app/SingleFlight';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { AlbumApplyContent, AlbumUnlockedContent, ExchangeContent } from '@/im/contents';
import { AlbumAnswer } from '@/im/contents/AlbumAnswer';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { hideLoading, showLoading, showToast } from '@/ui_kit/feedback/overlay';
import { choosePhotoToSwap } from '../input/chatFunctions';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { ChatPartner } from './ChatPartner';
import type { Composer } from './Composer';

interface ActedChat {
  readonly messages: ChatMessages;
  readonly composer: Composer;
  readonly partner?: ChatPartner;
}

/** What the user can do with the messages of a chat, such as recall, delete and resend. */
export class MessageActions {
  /** Ignores further taps until the server has processed the first. */
  private readonly answering = new SingleFlight((answer: () => Promise<void>) => answer());

  constructor(
    private readonly context: ChatContext,
    private readonly chat: ActedChat,
  ) {}

  async recall(message: MessageRecord): Promise<void> {
    if (message.messageId) await this.context.im.mutations.recall(message);
  }

  /** Deletes a message for this user only. */
  async delete({ clientMsgNo }: MessageRecord): Promise<void> {
    const { mutations, messages } = this.context.im;
    // The message may have reached the server since its menu was opened.
    const message = this.chat.messages.get(clientMsgNo);
    if (message?.messageId) await mutations.delete(message);
    else await messages.deleteWithClientMsgNo(clientMsgNo);
  }

  /** Clears the chat on all of the user's devices. If the server refuses, all messages stay. */
  async clearAll(): Promise<void> {
    const { im, channel, services } = this.context;
    showLoading();
    try {
      const newest = await im.messages.getMaxMessageSeq(channel);
      const isRefused =
        newest > 0 &&
        !(await mutationQueueOf(services).mutate('clearing', channel.channelId, newest, undefined));
      if (isRefused) return;
      await im.messages.clearChannelMessages(channel, newest);
      showToast(t('chatCleared'));
    } finally {
      hideLoading();
    }
  }

  /** If the user agrees, access to the private album is granted before the other person is told. */
  async answerAlbumRequest({ body, clientMsgNo }: MessageRecord, isAgreed: boolean): Promise<void> {
    const { partner } = this.chat;
    if (body.type !== AlbumApplyContent.type || !partner) return;
    await this.answering.run(async () => {
      const { services } = this.context;
      const open = async () =>
        (await partner.identify()) &&
        mutationQueueOf(services).mutate('albumAccess', partner.userId, true, false);
      if (isAgreed && !(await new BlockingAction(services.reportError).run(open))) return;
      const status = isAgreed ? AlbumAnswer.agreed : AlbumAnswer.ignored;
      await this.context.im.messages.updateContent(clientMsgNo, { ...body, status }, true);
      if (isAgreed) await this.chat.composer.sendContent(AlbumUnlockedContent.create());
    });
  }

  /** Also true if the user agreed on another device. Only that device stores the answer with the request. */
  hasOpenedAlbumSince({ orderSeq }: MessageRecord): boolean {
    const opening = this.findOwn(({ body }) => body.type === AlbumUnlockedContent.type);
    return (opening?.orderSeq ?? 0) > orderSeq;
  }

  /** Whether the user has sent a photo for this swap, or is sending one. */
  hasAnsweredSwap(id: string): boolean {
    const isSentOrSending = ({ status }: MessageRecord) =>
      status === MessageStatus.sending || status === MessageStatus.sent;
    const isAnswer = ({ body }: MessageRecord) => body.type === ExchangeContent.type && body.id === id;
    return this.findOwn((message) => isAnswer(message) && isSentOrSending(message)) !== undefined;
  }

  /** Uses up the only view of a snap. Resolves to false if the user can't view it any more. */
  burn(message: MessageRecord): Promise<boolean> {
    return this.context.im.snaps.burn(message);
  }

  /** Lets the user pick a photo for a swap, and sends the photo unless the offer has expired or was recalled. */
  async answerSwap({ clientMsgNo }: MessageRecord, { id }: ExchangeContent): Promise<void> {
    await this.answering.run(async () => {
      const { services } = this.context;
      const prepare = () => ImChannel.prepareImageExchange({ exchangeId: id });
      const offer = await new BlockingAction(services.reportError).run(prepare);
      if (!offer?.canSend) return offer && showToast(t(offer.expired ? 'contentExpired' : 'errorOccurred'));
      const [photo] = await choosePhotoToSwap(services, id);
      if (photo && this.chat.messages.isGone(clientMsgNo)) showToast(t('messageRecalled'));
      else if (photo) await this.chat.composer.sendContent(photo);
    });
  }

  async resend({ clientMsgNo }: MessageRecord): Promise<void> {
    const failed = () => {
      const message = this.chat.messages.get(clientMsgNo);
      return message?.status === MessageStatus.failed ? message : undefined;
    };
    if (!failed() || !(await showConfirmDialog({ title: t('resendMessage') }))) return;
    if (!(await this.chat.composer.ensureCanSend())) return;
    const message = failed();
    if (!message) return;
    await this.context.im.messages.resend(message);
  }

  private findOwn(test: (message: MessageRecord) => boolean): MessageRecord | undefined {
    const { imUid } = this.context.services.currentUser.profile;
    return this.chat.messages.findLast((message) => message.fromUid === imUid && test(message));
  }
}
