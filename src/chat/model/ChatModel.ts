import { makeAutoObservable, when } from 'mobx';
import { systemAccounts } from '@/api/client/systemAccounts';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { MUTATION_DEBOUNCE_MS, mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { PostRevalidator } from '@/feed/store/PostRevalidator';
import { postStoreOf } from '@/feed/store/postStoreOf';
import {
  type ChannelRecord,
  ChannelType,
  type MessageRecord,
  MessageStatus,
} from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';
import type { OpenChat } from '@/im/service/OpenChats';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';
import { MenuState } from '../menu/MenuState';
import { voicePlayerOf } from '../voice/VoicePlayer';
import type { ChatContext } from './ChatContext';
import { ChatHistory } from './ChatHistory';
import { ChatMessages } from './ChatMessages';
import { ChatPartner } from './ChatPartner';
import { ChatVisibility } from './ChatVisibility';
import { Composer } from './Composer';
import type { ChatKind } from './chatKinds';
import { MessageActions } from './MessageActions';
import { MessageAuthors } from './MessageAuthors';
import { MessageScrolling } from './MessageScrolling';
import { PartnerRequests } from './PartnerRequests';
import { QuotedMessages } from './QuotedMessages';
import { ReadReceipts } from './ReadReceipts';
import { SafetyTip } from './SafetyTip';
import { TakeOver } from './TakeOver';

export interface ChatPage {
  /** The message to scroll to. Without it, the chat opens at the newest message. */
  clientMsgNo?: string;
  close(): void;
}

/** A chat with a person. Chats with a group or customer service have no partner. */
export type PersonChat = ChatModel & { readonly partner: ChatPartner };

/**
 * An open chat with a person, a group or customer service. It opens in three steps: `prepare` loads the
 * stored messages before the page is rendered, `ready` subscribes to changes, and `start` calls the server
 * once the page transition has ended. Messages that the user sends with `composer` arrive in `onNewMessages`,
 * like all others.
 */
export class ChatModel implements OpenChat, PageController {
  readonly messages = new ChatMessages();
  readonly history: ChatHistory;
  readonly quotedMessages: QuotedMessages;
  readonly scrolling: MessageScrolling;
  readonly composer: Composer;
  readonly authors: MessageAuthors;
  readonly menu = new MenuState();
  readonly visibility: ChatVisibility;
  readonly readReceipts: ReadReceipts;
  readonly actions: MessageActions;
  readonly requests: PartnerRequests;
  readonly safetyTip: SafetyTip;
  /** Refreshes posts that were shared in this chat. */
  readonly postRevalidator: PostRevalidator;
  /** Only defined in a `PersonChat`. */
  readonly partner?: ChatPartner;
  /** Only defined if the signed-in user is the support account. */
  readonly takeOver?: TakeOver;
  /** The stored settings and draft of this chat. */
  channel?: ChannelRecord = undefined;
  /** Undefined until the chat's page opens. */
  page?: ChatPage = undefined;
  private readonly context: ChatContext;
  private unsubscribe?: Disposer;
  /**
   * Aborted when the chat is closed. The page's own signal isn't enough, because a preloaded chat has no page
   * yet.
   */
  private readonly closing = new AbortController();
  private readonly loadingPartner = new SingleFlight(() => this.loadPartner());

  constructor(
    services: Services,
    readonly kind: ChatKind,
    channelId: string,
  ) {
    const { signal } = this.closing;
    const channel = { channelId, channelType: kind.channelType };
    const context = { services, im: imOf(services), kind, channel, signal };
    this.context = context;
    this.history = new ChatHistory(context, this.messages);
    this.quotedMessages = new QuotedMessages(context, this.messages);
    this.scrolling = new MessageScrolling(context, this.messages, this.history);
    this.safetyTip = new SafetyTip(context, this.messages);
    if (kind.hasPartner) this.partner = new ChatPartner(context);
    this.visibility = new ChatVisibility(context);
    this.readReceipts = new ReadReceipts(
      context,
      this.messages,
      this.visibility,
      this.scrolling,
      this.partner,
    );
    this.authors = new MessageAuthors(context, this.messages, this.partner);
    this.composer = new Composer(context, this.authors, this.scrolling);
    const isSupportAccount = services.currentUser.profile.imUid === systemAccounts.support;
    if (this.partner && isSupportAccount) this.takeOver = new TakeOver(channelId);
    this.actions = new MessageActions(context, this.messages, this.composer);
    this.requests = new PartnerRequests(context, this.messages, this.composer, this.partner);
    this.postRevalidator = new PostRevalidator(postStoreOf(services), signal);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Loads the stored messages. Does nothing if they are loaded already. */
  prepare(): void {
    const { im, channel, services } = this.context;
    if (this.unsubscribe) return;
    this.unsubscribe = im.openChats.add(channel, this);
    this.showStored().catch(services.reportError);
  }

  ready(): Disposer[] {
    const { im, channel, services, kind } = this.context;
    this.prepare();
    im.notifier.onChatOpened(channel);
    // The list first shows the newest messages, and then scrolls to `clientMsgNo`. Until then, the newest
    // messages must not count as read.
    if (this.page?.clientMsgNo) this.scrolling.onScrolled(false);
    return [
      services.device.lifecycle.whileVisible(() => void this.refreshPartner()),
      ...this.composer.draft.ready(),
      im.users.watch(() => (kind.channelType === ChannelType.group ? this.authors.imUids : [])),
      this.visibility.start(),
      this.readReceipts.start(),
      when(() => this.visibility.pageState === 'shown', this.start),
    ];
  }

  /** Called when a banner or notification leads back to this chat. Scrolls to the new messages. */
  onReopen(): void {
    when(
      () => this.visibility.pageState === 'shown',
      () => {
        if (this.scrolling.newBelowCount > 0) this.scrolling.showNewest();
      },
      { signal: this.context.signal },
    );
  }

  close(): void {
    this.closing.abort();
    this.unsubscribe?.();
    this.composer.close();
    this.readReceipts.close();
    this.stopVoice();
  }

  get title(): string {
    if (this.partner) return this.partner.title;
    return this.kind.title ? t(this.kind.title) : (this.channel?.channelName ?? '');
  }

  /** Pins or mutes the chat. This is an optimistic update. */
  setOption(name: 'top' | 'mute', isOn: boolean): void {
    const { services, channel } = this.context;
    if (this.channel) this.channel = { ...this.channel, [name]: isOn };
    void mutationQueueOf(services).mutate(name, channel.channelId, {
      from: !isOn,
      to: isOn,
      debounceMs: MUTATION_DEBOUNCE_MS,
    });
  }

  get isWatched(): boolean {
    return this.readReceipts.isWatched;
  }

  get isCovered(): boolean {
    return this.visibility.pageState === 'covered';
  }

  /** Closes the menu and the input panels, which cover the messages. */
  onListTouched(): void {
    this.menu.close();
    this.composer.panels.close();
  }

  // Callbacks of the `OpenChat` interface

  onNewMessages(messages: readonly MessageRecord[]): void {
    this.history.addNew(messages);
    const received = messages.filter((message) => !this.authors.isMine(message));
    this.scrolling.countNew(received.length);
    if (messages.some((message) => message.status === MessageStatus.sending)) this.onOutgoingStored();
  }

  onMessageRefreshed(message: MessageRecord): void {
    const isRecalled = message.extra.revoke;
    if (isRecalled) this.onMessageGone(message.clientMsgNo);
    this.messages.replace(message);
  }

  onMessageDeleted(clientMsgNo: string): void {
    this.onMessageGone(clientMsgNo);
    this.messages.remove(clientMsgNo);
  }

  onHistoryCleared(): void {
    this.stopVoice();
    this.composer.clearQuote();
    this.history.clear().catch(this.context.services.reportError);
  }

  onChannelRefreshed(channel: ChannelRecord): void {
    this.channel = channel;
  }

  saveDraft(): Promise<void> {
    return this.composer.draft.save();
  }

  /** Shows everything that is stored on the phone, without waiting for the server. */
  private async showStored(): Promise<void> {
    const { im, channel } = this.context;
    const loading = this.history.loadMore();
    await this.partner?.restore();
    if (!(await im.untilStoreOpen())) return;
    const stored = await im.channels.getChannel(channel);
    if (stored) this.onChannelRefreshed(stored);
    void this.composer.draft.restore(stored);
    await loading;
    // Wait until the page opens. Before that, the user can't have seen the safety tip.
    await when(() => this.visibility.pageState !== 'prepared');
    await this.safetyTip.markSeen();
  }

  /** Runs after the page transition, so that this work doesn't slow down the animation. */
  private async start(): Promise<void> {
    if (this.page?.clientMsgNo) void this.scrolling.showMessage(this.page.clientMsgNo);
    this.composer.voice?.resume().catch(this.context.services.reportError);
    try {
      await Promise.all([this.readReceipts.moveUnreadCount(), this.loadingPartner.run()]);
    } catch (error) {
      this.context.services.reportError(error);
      if (this.context.signal.aborted) return;
      showToast(`聊天数据出错:${error}`);
      this.page?.close();
    }
  }

  /** When the app returns from the background, the partner's name or distance may have changed. */
  private refreshPartner(): void {
    if (this.visibility.pageState !== 'shown') return;
    this.loadingPartner.run().catch(this.context.services.reportError);
  }

  /** Loads the partner's current data. If the partner is banned, tells the user and closes the chat. */
  private async loadPartner(): Promise<void> {
    const isLoaded = await this.partner?.refreshUntilAnswered();
    if (this.context.signal.aborted) return;
    // Cached data may be outdated, so only the server's answer closes the chat.
    if (isLoaded && this.partner?.isFrozen) {
      await showTipDialog(t('userBanned'), { barrierDismissible: false });
      this.page?.close();
    } else {
      await this.takeOver?.load();
    }
  }

  /** Stops the voice message that is playing, if it belongs to this chat. */
  private stopVoice(): void {
    const player = voicePlayerOf(this.context.services);
    if (player.playing && this.messages.get(player.playing)) player.stop();
  }

  private onMessageGone(clientMsgNo: string): void {
    if (voicePlayerOf(this.context.services).playing === clientMsgNo) this.stopVoice();
    this.composer.onMessageGone(clientMsgNo);
  }

  private onOutgoingStored(): void {
    const { im, services } = this.context;
    if (!im.connection.isSessionReady()) {
      services.analytics.reportAnalyticsEvent('msg_send_deferred', {
        user_id: String(services.currentUser.userId),
      });
    }
    this.menu.close();
    this.scrolling.showNewest();
  }
}
