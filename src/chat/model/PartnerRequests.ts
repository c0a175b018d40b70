import { ImChannel } from '@/api/client/im';
import { SingleFlight } from '@/app/SingleFlight';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { AlbumApplyContent, AlbumUnlockedContent, ExchangeContent } from '@/im/contents';
import { AlbumAnswer } from '@/im/contents/AlbumAnswer';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { choosePhotoToSwap } from '../input/chooseContent';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { ChatPartner } from './ChatPartner';
import type { Composer } from './Composer';

/** Answers the partner's requests: to see the user's private album, and to swap photos. */
export class PartnerRequests {
  /** Ignores further taps until the first one is processed. */
  private readonly answering = new SingleFlight((answer: () => Promise<void>) => answer());

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
    private readonly composer: Composer,
    private readonly partner?: ChatPartner,
  ) {}

  async agreeToAlbumRequest(request: MessageRecord): Promise<void> {
    await this.answering.run(async () => {
      // Grant access before telling the partner about it.
      if (!(await this.grantAlbumAccess())) return;
      await this.storeAlbumAnswer(request, AlbumAnswer.agreed);
      await this.composer.sendContent(AlbumUnlockedContent.create());
    });
  }

  async ignoreAlbumRequest(request: MessageRecord): Promise<void> {
    await this.answering.run(() => this.storeAlbumAnswer(request, AlbumAnswer.ignored));
  }

  /**
   * Whether the user has agreed to the request on any of their devices. Looks for the message that was sent
   * to the partner, because the answer itself is stored only on the device that was used.
   */
  hasAgreedToAlbumRequest(request: MessageRecord): boolean {
    const agreement = this.findNewestOwn(({ body }) => body.type === AlbumUnlockedContent.type);
    return agreement !== undefined && agreement.orderSeq > request.orderSeq;
  }

  /**
   * Lets the user pick a photo for a photo swap. Sends the photo unless the partner's offer has expired or
   * was recalled.
   */
  async answerSwap({ clientMsgNo }: MessageRecord, { id }: ExchangeContent): Promise<void> {
    await this.answering.run(async () => {
      const { services } = this.context;
      const fetchOffer = () => ImChannel.prepareImageExchange({ exchangeId: id });
      const offer = await new BlockingAction(services.reportError).run(fetchOffer);
      if (!offer) return;
      if (!offer.canSend) {
        showToast(t(offer.expired ? 'contentExpired' : 'errorOccurred'));
        return;
      }
      const [photo] = await choosePhotoToSwap(services, id);
      if (!photo) return;
      if (this.messages.isGone(clientMsgNo)) showToast(t('messageRecalled'));
      else await this.composer.sendContent(photo);
    });
  }

  /** Whether the user's photo for this photo swap was sent or is being sent. */
  hasAnsweredSwap(id: string): boolean {
    const answer = this.findNewestOwn(
      ({ body, status }) =>
        body.type === ExchangeContent.type &&
        body.id === id &&
        (status === MessageStatus.sending || status === MessageStatus.sent),
    );
    return answer !== undefined;
  }

  private async grantAlbumAccess(): Promise<boolean> {
    const { context, partner } = this;
    const { services } = context;
    if (!partner) return false;
    const grant = async () =>
      (await partner.identify()) &&
      mutationQueueOf(services).mutate('albumAccess', partner.userId, { from: false, to: true });
    return (await new BlockingAction(services.reportError).run(grant)) ?? false;
  }

  private async storeAlbumAnswer({ body, clientMsgNo }: MessageRecord, answer: number): Promise<void> {
    if (body.type !== AlbumApplyContent.type) return;
    await this.context.im.messages.updateContent(clientMsgNo, { ...body, status: answer });
  }

  private findNewestOwn(test: (message: MessageRecord) => boolean): MessageRecord | undefined {
    const { imUid } = this.context.services.currentUser.profile;
    return this.messages.findLast((message) => message.fromUid === imUid && test(message));
  }
}
