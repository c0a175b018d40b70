import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { MessageRecord } from '@/im/client/store/records';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { ChatPartner } from './ChatPartner';
import type { ChatVisibility } from './ChatVisibility';

/** Tracks which messages the user has seen, marks them as read on all devices, and sends read receipts. */
export class ReadReceipts {
  /** Whether the list is scrolled to the newest message. */
  private isAtNewest = true;
  /** The number of messages from others that have arrived while the list was scrolled up. */
  newBelowCount = 0;
  /** The `clientMsgNo` of the last message that was reported as read. */
  private lastReported = '';
  private isReporting = false;

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
    private readonly visibility: ChatVisibility,
    private readonly partner?: ChatPartner,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Called when the chat's page opens. */
  start(): Disposer {
    return reaction(
      () => this.newestSeen,
      () => void this.report(),
      { fireImmediately: true },
    );
  }

  onScrolled(isAtNewest: boolean): void {
    this.isAtNewest = isAtNewest;
    if (isAtNewest) this.newBelowCount = 0;
  }

  onNewMessages(messages: readonly MessageRecord[]): void {
    const { imUid } = this.context.services.currentUser.profile;
    if (!this.isAtNewest) this.newBelowCount += messages.filter(({ fromUid }) => fromUid !== imUid).length;
  }

  /**
   * Marks all messages as read when the user leaves the chat, even if they haven't scrolled down to the
   * newest ones. If the chat is closed while it isn't on the screen, its messages stay unread.
   */
  close(): void {
    if (this.visibility.isOnScreen && this.newestUnread) void this.clearUnread();
  }

  /**
   * Clears the unread count when the chat opens. If the chat opens at an older message, the unread messages
   * are added to `newBelowCount`.
   */
  async markChatRead(): Promise<void> {
    if (!this.isAtNewest) {
      const { im, channel } = this.context;
      const { unreadCount = 0 } = (await im.conversations.getConversation(channel)) ?? {};
      runInAction(() => {
        if (!this.isAtNewest) this.newBelowCount += unreadCount;
      });
    }
    await this.clearUnread();
  }

  private clearUnread(): Promise<void> {
    return this.context.im.markRead(this.context.channel, this.messages.newestSeq);
  }

  /** The newest message from others, unless it was already reported as read. */
  private get newestUnread(): MessageRecord | undefined {
    const { imUid } = this.context.services.currentUser.profile;
    const newest = this.messages.findLast((message) => message.fromUid !== imUid);
    return newest && !newest.extra.readed && newest.clientMsgNo !== this.lastReported ? newest : undefined;
  }

  /** Whether the user would see a new message immediately. */
  get isWatched(): boolean {
    const areMessagesHidden = this.partner?.wantsVerification ?? false;
    return this.visibility.isFullyShown && this.isAtNewest && !areMessagesHidden;
  }

  /** The newest unread message that the user can see. */
  private get newestSeen(): MessageRecord | undefined {
    // Wait until the partner's data is loaded. It determines whether the messages are hidden from the user.
    const isPartnerLoaded = !this.partner || this.partner.info !== undefined;
    return this.isWatched && isPartnerLoaded ? this.newestUnread : undefined;
  }

  /** Reports only the newest message, because that marks all earlier ones as read, too. */
  private async report(): Promise<void> {
    if (this.isReporting) return;
    this.isReporting = true;
    try {
      while (this.newestSeen) await this.reportMessage(this.newestSeen);
    } finally {
      this.isReporting = false;
    }
  }

  private async reportMessage({ clientMsgNo, messageId }: MessageRecord): Promise<void> {
    this.lastReported = clientMsgNo;
    await this.clearUnread();
    if (this.context.kind.hasPartner) await this.markMessageRead(messageId);
  }

  private async markMessageRead(messageId: string): Promise<void> {
    const { im, channel } = this.context;
    void this.sendReceipt(messageId);
    await im.messages.saveMessageExtras([{ ...channel, messageId, readed: true }]);
  }

  private async sendReceipt(messageId: string): Promise<void> {
    const { channel, services } = this.context;
    const mutationQueue = mutationQueueOf(services);
    // The server hides read receipts only from strangers. Check the setting here to hide them from everyone.
    const hidesReadReceipts = await switchesOf(services).untilLoaded('disableReadReceiptForStranger');
    if (!hidesReadReceipts) void mutationQueue.mutate('receipt', channel.channelId, { to: messageId });
  }
}
