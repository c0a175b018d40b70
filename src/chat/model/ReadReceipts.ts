import { makeAutoObservable, reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { MessageRecord } from '@/im/client/store/records';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { ChatPartner } from './ChatPartner';
import type { ChatVisibility } from './ChatVisibility';
import type { MessageScrolling } from './MessageScrolling';

/** Marks the messages that the user has seen as read on all devices, and sends read receipts. */
export class ReadReceipts {
  /** The `clientMsgNo` of the last message that was reported as read. */
  private lastReported = '';
  private isReporting = false;

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
    private readonly visibility: ChatVisibility,
    private readonly scrolling: MessageScrolling,
    private readonly partner?: ChatPartner,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Called when the chat's page opens. */
  start(): Disposer {
    return reaction(
      () => this.newestSeen,
      () => void this.reportSeen(),
      { fireImmediately: true },
    );
  }

  /**
   * Marks all messages as read when the user leaves the chat, even if they haven't scrolled down to the
   * newest ones. If the chat is closed while it isn't on the screen, its messages stay unread.
   */
  close(): void {
    if (this.visibility.isOnScreen && this.newestUnread) void this.clearUnreadCount();
  }

  /**
   * Clears the unread count in the list of chats. If this chat has opened at an older message, its button that
   * scrolls to the newest message shows the count instead.
   */
  async moveUnreadCount(): Promise<void> {
    const { im, channel } = this.context;
    if (!this.scrolling.isAtNewest) {
      const conversation = await im.conversations.getConversation(channel);
      this.scrolling.countNew(conversation?.unreadCount ?? 0);
    }
    await this.clearUnreadCount();
  }

  /** Whether the user would see a new message immediately. */
  get isWatched(): boolean {
    const areMessagesHidden = this.partner?.wantsVerification ?? false;
    return this.visibility.isFullyShown && this.scrolling.isAtNewest && !areMessagesHidden;
  }

  /** The newest unread message that the user can see. */
  private get newestSeen(): MessageRecord | undefined {
    // Wait until the partner's data is loaded. It determines whether the messages are hidden from the user.
    const isPartnerLoaded = !this.partner || this.partner.info !== undefined;
    return this.isWatched && isPartnerLoaded ? this.newestUnread : undefined;
  }

  /** The newest message from others, unless it was already reported as read. */
  private get newestUnread(): MessageRecord | undefined {
    const { imUid } = this.context.services.currentUser.profile;
    const newest = this.messages.findLast((message) => message.fromUid !== imUid);
    return newest && !newest.extra.readed && newest.clientMsgNo !== this.lastReported ? newest : undefined;
  }

  /** Reports only the newest message, because that marks all earlier ones as read, too. */
  private async reportSeen(): Promise<void> {
    if (this.isReporting) return;
    this.isReporting = true;
    try {
      while (this.newestSeen) await this.report(this.newestSeen);
    } finally {
      this.isReporting = false;
    }
  }

  private async report({ clientMsgNo, messageId }: MessageRecord): Promise<void> {
    const { im, channel, kind } = this.context;
    this.lastReported = clientMsgNo;
    await this.clearUnreadCount();
    if (!kind.hasPartner) return;
    void this.sendReceipt(messageId);
    await im.messages.saveMessageExtras([{ ...channel, messageId, readed: true }]);
  }

  private clearUnreadCount(): Promise<void> {
    return this.context.im.markRead(this.context.channel, this.messages.newestSeq);
  }

  private async sendReceipt(messageId: string): Promise<void> {
    const { channel, services } = this.context;
    const mutationQueue = mutationQueueOf(services);
    // The server hides read receipts only from strangers. Check the setting here to hide them from everyone.
    const hidesReadReceipts = await switchesOf(services).untilLoaded('disableReadReceiptForStranger');
    if (!hidesReadReceipts) void mutationQueue.mutate('receipt', channel.channelId, { to: messageId });
  }
}
