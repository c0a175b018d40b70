import { makeAutoObservable, reaction, runInAction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { AppState } from '@/device/lifecycle';
import type { MessageRecord } from '@/im/client/store/records';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';
import type { ChatPartner } from './ChatPartner';

/** Tells what the user has seen of a chat, so that it counts as unread on none of his phones. */
export class ReadReceipts {
  /** A chat that was only prepared leaves all as it was. */
  isOpened = false;
  /** Unknown until the page has come to rest. */
  isPageShown?: boolean = undefined;
  private isAtNewest = true;
  /** How many came from others while the user was reading further up. */
  newBelowCount = 0;
  private isAppShown = true;
  /** The last message of which the server was told. */
  private lastReported = '';
  private isReporting = false;

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
    private readonly partner?: ChatPartner,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The chat's page is there: from now on the user sees what comes. */
  start(): Disposer[] {
    const { lifecycle } = this.context.services.device;
    this.isOpened = true;
    this.onAppState(lifecycle.state);
    return [
      lifecycle.listen((state) => this.onAppState(state)),
      reaction(
        () => this.seen,
        () => void this.report(),
        { fireImmediately: true },
      ),
    ];
  }

  /** The page has come to rest: from then on it is known whether it lies under no other one. */
  onPageShown(isShown: boolean): void {
    this.isPageShown = isShown;
  }

  /** Whether the list is scrolled to its newest end. */
  onScrolled(isAtNewest: boolean): void {
    this.isAtNewest = isAtNewest;
    if (isAtNewest) this.newBelowCount = 0;
  }

  onNewMessages(messages: readonly MessageRecord[]): void {
    const { imUid } = this.context.services.currentUser.profile;
    if (!this.isAtNewest) this.newBelowCount += messages.filter(({ fromUid }) => fromUid !== imUid).length;
  }

  /**
   * What the user leaves behind counts as read, also when it came while he was reading further up, or when he was gone
   * before the page had come to rest. A chat under another page can close without him.
   */
  close(): void {
    const isUnseen = this.isPageShown === false || !this.isAppShown;
    if (this.isOpened && !isUnseen && this.unread) void this.clearUnread();
  }

  /** Whoever is led to an older message is told how many unread ones lie below it. */
  async open(): Promise<void> {
    if (!this.isAtNewest) {
      const { im, channel } = this.context;
      const { unreadCount = 0 } = (await im.conversations.getConversation(channel)) ?? {};
      if (!this.isAtNewest) runInAction(() => (this.newBelowCount += unreadCount));
    }
    await this.clearUnread();
  }

  private clearUnread(): Promise<void> {
    return this.context.im.markRead(this.context.channel, this.messages.newestSeq);
  }

  /** The newest message from others, unless the server knows that it was read. */
  private get unread(): MessageRecord | undefined {
    const { imUid } = this.context.services.currentUser.profile;
    const newest = this.messages.findLast((message) => message.fromUid !== imUid);
    return newest && !newest.extra.readed && newest.clientMsgNo !== this.lastReported ? newest : undefined;
  }

  /** Whether the user sees a message as it arrives. */
  get isWatching(): boolean {
    const isListShown = this.isOpened && this.isPageShown === true && !this.partner?.wantsVerification;
    return isListShown && this.isAppShown && this.isAtNewest;
  }

  /** Nothing before it is known whether the other one wants the user verified first: that hides it all. */
  private get seen(): MessageRecord | undefined {
    const isToStay = !this.partner || this.partner.info !== undefined;
    return this.isWatching && isToStay ? this.unread : undefined;
  }

  private onAppState(state: AppState): void {
    this.isAppShown = state === 'resumed';
  }

  /** Reading a message reads all before it: of many at once, only the last is told. */
  private async report(): Promise<void> {
    if (this.isReporting) return;
    this.isReporting = true;
    try {
      for (let message = this.takeSeen(); message; message = this.takeSeen()) {
        await this.clearUnread();
        if (this.context.kind.hasPartner) await this.confirmRead(message.messageId);
      }
    } finally {
      this.isReporting = false;
    }
  }

  private takeSeen(): MessageRecord | undefined {
    const { seen } = this;
    if (seen) this.lastReported = seen.clientMsgNo;
    return seen;
  }

  private async confirmRead(messageId: string): Promise<void> {
    const { im, channel } = this.context;
    void this.sendReceipt(messageId);
    await im.messages.saveMessageExtras([{ ...channel, messageId, readed: true }]);
  }

  /** Not of who reads secretly: the server would still tell those whom he follows. */
  private async sendReceipt(messageId: string): Promise<void> {
    const { channel, services } = this.context;
    const mutationQueue = mutationQueueOf(services);
    const hidesReadReceipts = await switchesOf(services).whenKnown('disableReadReceiptForStranger');
    if (!hidesReadReceipts) void mutationQueue.mutate('receipt', channel.channelId, messageId, undefined);
  }
}
