import { autorun, makeObservable, observable, runInAction, when } from 'mobx';
import { retryUntilAnswered } from '@/api/client/untilReachable';
import { navigator } from '@/app/navigation/Navigator';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import type { ImSession } from '@/app/session/ImSession';
import { sessionScoped } from '@/app/session/sessionScoped';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { ConnectionStatus } from '@/im/client/connection/status';
import { ImClient } from '@/im/client/ImClient';
import { ImOptions } from '@/im/client/ImOptions';
import type { ImPorts } from '@/im/client/ports';
import type { ChannelKey, ConversationItem } from '@/im/client/store/records';
import type { OpenStore } from '@/im/client/store/StorePort';
import { peopleOf } from '@/people/People';
import { banners } from '@/ui_kit/feedback/banners';
import { askToReconnect } from './askToReconnect';
import { ChatMutations } from './ChatMutations';
import { GatewayApi } from './GatewayApi';
import { ImLogin } from './ImLogin';
import { ImUsers } from './ImUsers';
import { MessageNotifier } from './MessageNotifier';
import { OpenChats } from './OpenChats';
import { Snaps } from './Snaps';
import { startRecalledMediaEviction } from './startRecalledMediaEviction';
import { startSupportBotRelay } from './startSupportBotRelay';
import { UnreadTotal } from './UnreadTotal';
import { UnseenVisits } from './UnseenVisits';
import { UnsentChatBackup } from './UnsentChatBackup';
import { Uploads } from './Uploads';

/**
 * Instant messaging for the whole app: one connection and one database, those of the signed-in account. Screens
 * wait for `openLocalStore` and then read and write through `messages`, `conversations` and `channels`; what
 * happens comes to a chat through `openChats`, to a list through `events`.
 */
export class ImController implements ImSession {
  readonly openChats: OpenChats;
  readonly notifier: MessageNotifier;
  readonly uploads = new Uploads();
  readonly snaps: Snaps;
  readonly visits: UnseenVisits;
  networkOffline = false;
  syncCount = 0;
  /** Whether the server has told which conversations there are. After a failure only the user makes it wait anew. */
  firstSync: 'underway' | 'failed' | 'done' = 'underway';
  private readonly gateway: GatewayApi;
  private readonly client: ImClient;
  private readonly unsentBackup: UnsentChatBackup;
  private readonly usersOf = sessionScoped((services, signal) => {
    const { cache, reportError } = services;
    const untilOnline = () => this.untilOnline();
    return new ImUsers(peopleOf(services), cache, this.channels, reportError, untilOnline, signal);
  });
  private readonly chatMutationsOf = sessionScoped(
    (services) => new ChatMutations(mutationQueueOf(services), this, services.reportError),
  );
  private readonly unread: UnreadTotal;
  private readonly opening = new SingleFlight(() => this.open());
  private readonly login: ImLogin;

  constructor(
    private readonly services: Services,
    ports: ImPorts,
    openStore: OpenStore,
  ) {
    const { store, currentUser } = services;
    this.gateway = new GatewayApi(services, this);
    this.client = new ImClient(ports, openStore, this.gateway);
    this.login = new ImLogin(services, this.client, {
      openStore: () => this.openLocalStore(),
      onFailed: () => this.setFirstSync(false),
    });
    this.openChats = new OpenChats(this.events);
    this.unsentBackup = new UnsentChatBackup(services, this.client, this.openChats);
    startRecalledMediaEviction(services, this.events);
    startSupportBotRelay(services, this.events);
    this.visits = new UnseenVisits(store, currentUser);
    this.unread = new UnreadTotal(() => this.conversations.getAllUnreadCount(this.openChats.watched));
    this.notifier = new MessageNotifier(services, this);
    this.snaps = new Snaps(services, this.client);
    makeObservable(this, {
      networkOffline: observable,
      syncCount: observable,
      firstSync: observable,
    });
    this.events.sentAfterDelete.add('recall', (message) => this.mutations.recall(message));
    this.connection.statusChanged.add('home', (status, reason) => this.onConnectionStatus(status, reason));
    this.syncUnreadBadge();
  }

  get messages() {
    return this.client.messages;
  }

  get conversations() {
    return this.client.conversations;
  }

  get channels() {
    return this.client.channels;
  }

  get connection() {
    return this.client.connection;
  }

  get users(): ImUsers {
    return this.usersOf(this.services);
  }

  get mutations(): ChatMutations {
    return this.chatMutationsOf(this.services);
  }

  /** Listeners add themselves under a name of their own and remove it when they close. */
  get events() {
    return this.client.events;
  }

  /** Another phone uses the account. */
  get isUsedOnOtherDevice(): boolean {
    return this.login.state === 'elsewhere';
  }

  /** While his mode closes them to a teenager, who writes to him, and how much, isn't for him either. */
  get areChatsClosed(): boolean {
    return navigator.isLocked('/convo_convo_person');
  }

  get totalUnread(): number {
    return this.areChatsClosed ? 0 : this.unread.count;
  }

  isStoreOpen(): boolean {
    return this.client.database.isOpenForCurrentUser;
  }

  /**
   * Starts the session of the signed-in user, or goes on with it. False when nobody is signed in, or the phone has
   * neither a token nor a database for him. Without a network, what is on the phone can be read all the same.
   */
  ensureStarted(): Promise<boolean> {
    return this.login.run();
  }

  /** The user doesn't want to wait for the next attempt. */
  async tryAgain(): Promise<void> {
    if (this.firstSync === 'failed') {
      await this.connection.disconnect(false);
      runInAction(() => {
        this.firstSync = 'underway';
      });
    }
    const { currentUser } = this.services;
    if (!currentUser.loggedIn) await currentUser.refreshCurrentUserIfSet();
    if (!this.connection.isSessionReady()) await this.ensureStarted();
  }

  /** Asks whether to take the account back from the other phone. Done when it is here, or stays there. */
  async askToReclaimSession(): Promise<boolean> {
    if (this.isUsedOnOtherDevice) await askToReconnect(() => this.login.reclaimSession());
    return !this.isUsedOnOtherDevice;
  }

  /** Opens the account's database. Lists and chats wait for nothing else. */
  async openLocalStore(): Promise<boolean> {
    return (this.isStoreOpen() && !this.opening.isRunning) || this.opening.run();
  }

  /** The same on a phone that never had the account's messages: first it learns where they are. */
  async untilStoreOpen(): Promise<boolean> {
    return (await this.openLocalStore()) || this.ensureStarted();
  }

  /** Asks once the phone has a network, until there is an answer. None when nobody waits for it any more. */
  async retryUntilAnswered<Reply>(
    call: () => Promise<Reply>,
    signal: AbortSignal,
  ): Promise<Reply | undefined> {
    const isWanted = async () => (await this.untilOnline()) && !signal.aborted;
    return (await isWanted()) ? retryUntilAnswered(call, isWanted) : undefined;
  }

  /**
   * The user has seen the whole conversation, up to the message with this number if he saw messages: at once on this
   * phone, and soon on his others.
   */
  async markRead(channel: ChannelKey, newestSeq = 0): Promise<void> {
    this.notifier.onRead(channel).catch(this.services.reportError);
    const { imUid } = this.services.currentUser.profile;
    const stored = await this.conversations.getConversation(channel);
    await Promise.all([
      this.conversations.updateRedDot(channel),
      this.mutations.markRead(channel, newestSeq || (stored?.lastMsgSeq ?? 0), imUid),
    ]);
  }

  /** The same for a thousand conversations, which one by one would keep a phone busy for half a minute. */
  async markAllRead(conversations: readonly ConversationItem[]): Promise<void> {
    this.notifier.onAllRead().catch(this.services.reportError);
    const { imUid } = this.services.currentUser.profile;
    this.mutations.markAllRead(conversations, imUid);
    await this.conversations.clearAllUnread();
  }

  onAppPaused({ keepConnection }: { keepConnection: boolean }): void {
    this.connection.setBackground(true, keepConnection);
    if (!keepConnection) void this.connection.disconnect(false);
  }

  onAppResumed(): void {
    this.connection.setBackground(false);
    const { token, address } = this.login.options;
    if (!token || !address) void this.ensureStarted();
  }

  async unsentTexts(): Promise<string> {
    await this.openLocalStore();
    return JSON.stringify((await this.unsentBackup.read()) ?? '');
  }

  async end(): Promise<void> {
    this.opening.forget();
    banners.dismiss('message');
    banners.dismiss('fresher');
    await this.unsentBackup.end(this.login.options);
    await this.connection.disconnect(true);
    runInAction(() => {
      this.firstSync = 'underway';
    });
    await this.unread.refresh();
    await this.login.end();
  }

  private async open(): Promise<boolean> {
    const { options, hasUser } = this.login;
    if (!hasUser) return false;
    // From now on, messages can be written down, even before the phone knows where to connect.
    if (options.uid !== this.client.options.uid) this.client.options = new ImOptions(options.uid);
    if (!options.token) return false;
    try {
      // Whatever waits there to be sent: where to connect, and with which token, only the login says.
      const isOpen = await this.unsentBackup.restore(new ImOptions(options.uid));
      // What an earlier run chose at its end may not stand in the database yet.
      if (isOpen) this.chatMutationsOf(this.services);
      void this.unread.refresh();
      return isOpen;
    } catch (error) {
      this.services.reportError(error);
      return false;
    }
  }

  /** False when the account has left meanwhile. */
  private async untilOnline(): Promise<boolean> {
    const { signal } = this.services.currentUser.session;
    await when(() => !this.networkOffline);
    return !signal.aborted;
  }

  private setFirstSync(isAnswered: boolean): void {
    if (this.firstSync === 'done') return;
    runInAction(() => {
      this.firstSync = isAnswered ? 'done' : 'failed';
    });
  }

  private onConnectionStatus(status: number, reasonCode?: number): void {
    runInAction(() => {
      this.networkOffline = this.connection.offline;
    });
    switch (status) {
      case ConnectionStatus.connected:
        this.login.onConnected();
        break;
      case ConnectionStatus.synced:
        this.onSynced();
        break;
      case ConnectionStatus.offline:
        this.setFirstSync(false);
        break;
      case ConnectionStatus.lost:
        this.setFirstSync(false);
        void (reasonCode === undefined ? this.login.onLost() : this.login.onTokenRefused());
        break;
      case ConnectionStatus.kicked:
        this.login.onKicked();
        // What its user reads, deletes or half writes here doesn't wait for his answer.
        void this.openLocalStore();
        void this.askToReclaimSession();
    }
  }

  private onSynced(): void {
    this.setFirstSync(this.gateway.wasSyncAnswered);
    runInAction(() => this.syncCount++);
    void mutationQueueOf(this.services).flush();
  }

  /** The sum at the tab and at the app's icon. */
  private syncUnreadBadge(): void {
    const refresh = () => void this.unread.refresh();
    this.events.conversationsRefreshed.add('unread', refresh);
    this.events.conversationDeleted.add('unread', refresh);
    this.events.channelRefreshed.add('unread', refresh);
    this.events.allConversationsCleared.add('unread', refresh);
    const { notifications, reportError } = this.services;
    autorun(() => notifications.setBadge(this.totalUnread).catch(reportError));
  }
}
