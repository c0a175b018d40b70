import { autorun, makeAutoObservable, when } from 'mobx';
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
import { systemAccounts } from '@/im/client/systemAccounts';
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
import { Composer } from './Composer';
import type { ChatKind } from './chatKinds';
import { MessageActions } from './MessageActions';
import { MessageAuthors } from './MessageAuthors';
import { ReadReceipts } from './ReadReceipts';
import { TakeOver } from './TakeOver';

export interface ChatOptions {
  channelId: string;
  /** The message to lead to; without it the newest one. */
  clientMsgNo?: string;
  /** Closes the page. */
  leave(): void;
}

/** The list that shows the messages. */
interface MessageScroller {
  showNewest(): void;
  showMessage(clientMsgNo?: string): void;
}

/**
 * One open chat, with a person, a group or the support. It opens in three steps: `prepare` has its messages there before
 * the page is drawn, `ready` follows what happens, and once the page has come to rest, `start` asks the server. What the
 * user writes leaves through `composer`, and comes back as `onNewMessages` like all others.
 */
export class ChatModel implements OpenChat, PageController {
  readonly messages = new ChatMessages();
  readonly history: ChatHistory;
  readonly composer: Composer;
  readonly authors: MessageAuthors;
  readonly menu = new MenuState();
  readonly readReceipts: ReadReceipts;
  readonly actions: MessageActions;
  /** The posts that were shared here. */
  readonly postRevalidator: PostRevalidator;
  /** Whoever is on the other side, where that is one person. */
  readonly partner?: ChatPartner;
  /** Only in the support's own chats. */
  readonly takeOver?: TakeOver;
  /** What the phone keeps of the channel. */
  channel?: ChannelRecord = undefined;
  scroller?: MessageScroller;
  private readonly context: ChatContext;
  private readonly isNewChat: boolean;
  /** There once its messages are read. */
  private unsubscribe?: Disposer;
  /** Its own: a chat is prepared before it has a page, and perhaps never gets one. */
  private readonly closing = new AbortController();
  private readonly checkingPartner = new SingleFlight(() => this.checkPartner());

  constructor(
    services: Services,
    readonly kind: ChatKind,
    private readonly options: ChatOptions,
  ) {
    const { store, currentUser } = services;
    const { channelId } = options;
    const im = imOf(services);
    const { signal } = this.closing;
    const context = { services, im, kind, channel: { channelId, channelType: kind.channelType }, signal };
    this.context = context;
    this.history = new ChatHistory(context, this.messages);
    if (kind.hasPartner) this.partner = new ChatPartner(context);
    this.readReceipts = new ReadReceipts(context, this.messages, this.partner);
    this.authors = new MessageAuthors(context, this.messages, this.partner);
    this.composer = new Composer(context, this.authors, (clientMsgNo) => void this.showMessage(clientMsgNo));
    if (this.partner && currentUser.profile.imUid === systemAccounts.support)
      this.takeOver = new TakeOver(channelId);
    this.actions = new MessageActions(context, this);
    this.postRevalidator = new PostRevalidator(postStoreOf(services), signal);
    this.isNewChat = !store.getBool(`safety_tip_showed_${channelId}`);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Has its messages there, for a page that is about to open or has just been drawn. */
  prepare(): void {
    const { im, channel, services } = this.context;
    if (this.unsubscribe) return;
    this.unsubscribe = im.openChats.add(channel, this);
    this.open().catch(services.reportError);
  }

  ready(): Disposer[] {
    const { im, channel, services, kind } = this.context;
    this.prepare();
    im.notifier.onChatOpened(channel);
    const isGroup = kind.channelType === ChannelType.group;
    // The list begins at its newest end, which its user has yet to see then.
    if (this.options.clientMsgNo) this.readReceipts.onScrolled(false);
    const { lifecycle } = services.device;
    return [
      lifecycle.whileSeen(() => void this.recheckPartner()),
      ...this.composer.chatDraft.ready(),
      autorun(() => isGroup && void im.users.loadSoon(this.authors.all)),
      ...this.readReceipts.start(),
      when(() => this.readReceipts.isPageShown === true, this.start),
    ];
  }

  /** Not simply back: a banner, say, or the phone's own notification leads to what has come since. */
  reopened(): void {
    when(
      () => this.readReceipts.isPageShown === true,
      () => this.readReceipts.newBelowCount > 0 && this.scroller?.showNewest(),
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

  /** The house's word to people who write each other for the first time. */
  get showsSafetyTip(): boolean {
    return this.kind.hasPartner && this.isNewChat && this.messages.newest !== undefined;
  }

  /** Puts the chat above the others or silences it: shows at once, here and in the list. */
  turn(name: 'top' | 'mute', isOn: boolean): void {
    const { services, channel } = this.context;
    if (this.channel) this.channel = { ...this.channel, [name]: isOn };
    void mutationQueueOf(services).mutate(name, channel.channelId, isOn, !isOn, MUTATION_DEBOUNCE_MS);
  }

  /** Leads to a message that another one answers. */
  showQuoted(messageId: string): Promise<void> {
    return this.lead(() => this.messages.byId(messageId));
  }

  get isWatched(): boolean {
    return this.readReceipts.isWatching;
  }

  get isCovered(): boolean {
    return this.readReceipts.isPageShown === false;
  }

  /** The user has turned to the messages: whatever lies over them goes. */
  onListTouched(): void {
    this.menu.close();
    this.composer.panels.close();
  }

  // What happens in the chat

  onNewMessages(messages: readonly MessageRecord[]): void {
    this.history.receive(messages);
    this.readReceipts.onNewMessages(messages);
    if (messages.some((message) => message.status === MessageStatus.sending)) this.onOutgoingStored();
  }

  onMessageRefreshed(message: MessageRecord): void {
    if (message.extra.revoke) this.stopVoice(message.clientMsgNo);
    this.messages.replace(message);
    this.composer.onMessageChanged(message.clientMsgNo, message);
  }

  onMessageDeleted(clientMsgNo: string): void {
    this.stopVoice(clientMsgNo);
    this.messages.remove(clientMsgNo);
    this.composer.onMessageChanged(clientMsgNo);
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
    return this.composer.chatDraft.save();
  }

  /** The phone's own copy comes first: nothing waits for the server that can be read without it. */
  private async open(): Promise<void> {
    const { im, channel, services } = this.context;
    const loading = this.history.loadMore();
    await this.partner?.restore();
    if (!(await im.untilStoreOpen())) return;
    const stored = await im.channels.getChannel(channel);
    if (stored) this.onChannelRefreshed(stored);
    void this.composer.chatDraft.restore(stored);
    await loading;
    // A finger on its way elsewhere also prepares a chat: nobody has seen that.
    await when(() => this.readReceipts.isOpened);
    if (this.showsSafetyTip) await services.store.setBool(`safety_tip_showed_${channel.channelId}`, true);
  }

  /** What can wait until the page rests leaves the phone to the page's way in. */
  private async start(): Promise<void> {
    if (this.options.clientMsgNo) void this.showMessage(this.options.clientMsgNo);
    this.composer.voice?.resume().catch(this.context.services.reportError);
    try {
      await Promise.all([this.readReceipts.open(), this.checkingPartner.run()]);
    } catch (error) {
      showToast(`聊天数据出错:${error}`);
      this.options.leave();
    }
  }

  /** The app is back from the background: meanwhile he may have gone elsewhere, or have another name. */
  private recheckPartner(): void {
    if (this.readReceipts.isPageShown) this.checkingPartner.run().catch(this.context.services.reportError);
  }

  private async checkPartner(): Promise<void> {
    const isTold = await this.partner?.refreshUntilAnswered();
    if (this.context.signal.aborted) return;
    if (isTold && this.partner?.isFrozen) {
      await showTipDialog(t('userBanned'), { barrierDismissible: false });
      this.options.leave();
    } else {
      await this.takeOver?.load();
    }
  }

  private showMessage(clientMsgNo: string): Promise<void> {
    return this.lead(() => this.messages.get(clientMsgNo));
  }

  /** One that is there no more leaves the user where he is. */
  private async lead(find: () => MessageRecord | undefined): Promise<void> {
    const message = await this.history.readBackTo(find);
    if (!this.context.signal.aborted) this.scroller?.showMessage(message?.clientMsgNo);
  }

  /** Nobody hears on what was said in a chat that he has left, or what is there no more. */
  private stopVoice(gone?: string): void {
    const player = voicePlayerOf(this.context.services);
    const { playing } = player;
    if (playing && this.messages.get(playing) && (gone ?? playing) === playing) player.stop();
  }

  private onOutgoingStored(): void {
    const { im, services } = this.context;
    if (!im.connection.isSessionReady()) {
      services.analytics.reportAnalyticsEvent('msg_send_deferred', {
        user_id: String(services.currentUser.userId),
      });
    }
    this.menu.close();
    this.scroller?.showNewest();
  }
}
