import { autorun, makeObservable, observable, runInAction, when } from 'mobx';
import { retryUntilAnswered } from '@/api/client/Backoff';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import type { ImSession } from '@/app/session/ImSession';
import { sessionScoped } from '@/app/session/sessionScoped';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { ConnectionStatus } from '@/im/client/connection/ConnectionStatus';
import { ImClient } from '@/im/client/ImClient';
import type { ImPorts } from '@/im/client/ports';
import type { ChannelKey, ConversationItem } from '@/im/client/store/records';
import type { OpenStore } from '@/im/client/store/StorePort';
import { peopleOf } from '@/people/People';
import { banners } from '@/ui_kit/feedback/banners';
import { applyMutationsToDatabase } from './applyMutationsToDatabase';
import { ChatMutations } from './ChatMutations';
import { GatewayApi } from './GatewayApi';
import { ImLogin } from './ImLogin';
import { ImUsers } from './ImUsers';
import { LocalStore } from './LocalStore';
import { MessageNotifier } from './MessageNotifier';
import { OpenChats } from './OpenChats';
import { Snaps } from './Snaps';
import { showReconnectDialog } from './showReconnectDialog';
import { startRecalledMediaEviction } from './startRecalledMediaEviction';
import { startSupportBotRelay } from './startSupportBotRelay';
import { UnreadTotal } from './UnreadTotal';
import { UnseenVisits } from './UnseenVisits';
import { Uploads } from './Uploads';

/**
 * Instant messaging for the signed-in account. Pages wait for `openLocalStore`, and then use `messages`,
 * `conversations` and `channels`. Chats receive changes through `openChats`, lists through `events`.
 */
export class ImController implements ImSession {
  readonly openChats: OpenChats;
  readonly notifier: MessageNotifier;
  readonly uploads = new Uploads();
  readonly snaps: Snaps;
  readonly visits: UnseenVisits;
  networkOffline = false;
  syncCount = 0;
  /**
   * The first conversation sync of the session. After a failure, the value stays 'failed' during automatic
   * retries. Only `tryAgain` sets it back to 'underway'.
   */
  firstSync: 'underway' | 'failed' | 'done' = 'underway';
  private readonly gateway: GatewayApi;
  private readonly client: ImClient;
  private readonly store: LocalStore;
  private readonly usersOf = sessionScoped((services, signal) => {
    const { cache, reportError } = services;
    return new ImUsers({
      people: peopleOf(services),
      cache,
      channels: this.channels,
      reportError,
      untilOnline: () => this.untilOnline(),
      signal,
    });
  });
  private readonly chatMutationsOf = sessionScoped((services) => {
    const mutationQueue = mutationQueueOf(services);
    applyMutationsToDatabase(mutationQueue, this, services.reportError);
    return new ChatMutations(mutationQueue);
  });
  private readonly unread: UnreadTotal;
  private readonly login: ImLogin;

  constructor(
    private readonly services: Services,
    ports: ImPorts,
    openStore: OpenStore,
  ) {
    this.gateway = new GatewayApi(services, this);
    this.client = new ImClient(ports, openStore, this.gateway);
    this.login = new ImLogin(services, this.client, {
      openStore: () => this.openLocalStore(),
      onFailed: () => this.finishFirstSync('failed'),
    });
    this.openChats = new OpenChats(this.events);
    this.store = new LocalStore(services, this.client, this.login, this.openChats, () =>
      this.onStoreOpened(),
    );
    this.visits = new UnseenVisits(services.store, services.currentUser);
    this.unread = new UnreadTotal(this.events, () =>
      this.conversations.getAllUnreadCount(this.openChats.watched),
    );
    this.notifier = new MessageNotifier(services, this);
    this.snaps = new Snaps(services, this.client);
    makeObservable(this, {
      networkOffline: observable,
      syncCount: observable,
      firstSync: observable,
    });
    this.subscribe();
  }

  private subscribe(): void {
    const { services, events } = this;
    this.connection.statusChanged.add('home', (status, reason) => this.onConnectionStatus(status, reason));
    events.sentAfterDelete.add('recall', (message) => this.mutations.recall(message));
    startRecalledMediaEviction(services, events);
    startSupportBotRelay(services, events);
    autorun(() => services.notifications.setBadge(this.totalUnread).catch(services.reportError));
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

  /**
   * The events of the IM client. Add listeners under unique keys: a listener replaces an earlier one with the
   * same key.
   */
  get events() {
    return this.client.events;
  }

  /** Whether the user has logged in on another device, which has ended the session on this one. */
  get isUsedOnOtherDevice(): boolean {
    return this.login.state === 'otherDevice';
  }

  /** Whether teen mode locks the chats. The app then shows neither unread counts nor new messages. */
  get areChatsClosed(): boolean {
    return navigator.isLocked('/convo_convo_person');
  }

  get totalUnread(): number {
    return this.areChatsClosed ? 0 : this.unread.count;
  }

  isStoreOpen(): boolean {
    return this.store.isOpen;
  }

  /**
   * Connects the signed-in user, unless they are connected already. Returns false if nobody is signed in, or
   * if the phone has no token for the IM server or can't open the database. Offline, the stored messages can
   * still be read.
   */
  ensureStarted(): Promise<boolean> {
    return this.login.run();
  }

  /** Reconnects at once instead of waiting for the next automatic attempt. */
  async tryAgain(): Promise<void> {
    // While another device uses the account, there is no sync that could end the state 'underway'.
    if (this.firstSync === 'failed' && !this.isUsedOnOtherDevice) {
      await this.connection.disconnect();
      this.setFirstSync('underway');
    }
    const { currentUser } = this.services;
    if (!currentUser.loggedIn) await currentUser.refreshCurrentUserIfSet();
    if (!this.connection.isSessionReady()) await this.ensureStarted();
  }

  /**
   * If another device uses the account, shows a dialog that offers to take the account back. Returns false if
   * the other device keeps the account, or if the user is logged out while the dialog is open.
   */
  async offerToReclaimSession(): Promise<boolean> {
    const { signal } = this.services.currentUser.session;
    if (this.isUsedOnOtherDevice) await showReconnectDialog(() => this.login.reclaimSession());
    return !signal.aborted && !this.isUsedOnOtherDevice;
  }

  /** Opens the account's database. Returns false until the phone has a token for the IM server. */
  openLocalStore(): Promise<boolean> {
    return this.store.open();
  }

  /** Opens the account's database, and connects first if that is necessary. */
  async untilStoreOpen(): Promise<boolean> {
    return (await this.openLocalStore()) || this.ensureStarted();
  }

  /**
   * Repeats a call until the server answers. Waits while the phone is offline. Returns undefined if the
   * signal is aborted.
   */
  async retryUntilAnswered<Reply>(
    call: () => Promise<Reply>,
    signal: AbortSignal,
  ): Promise<Reply | undefined> {
    const isWanted = async () => (await this.untilOnline()) && !signal.aborted;
    return (await isWanted()) ? retryUntilAnswered(call, isWanted) : undefined;
  }

  /**
   * Marks a conversation as read, on all of the user's devices. `newestSeq` is the newest message that the
   * user has seen, or 0 for the last stored message.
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

  /**
   * Marks all conversations as read. Calling `markRead` for each one would take half a minute for a thousand
   * conversations.
   */
  async markAllRead(conversations: readonly ConversationItem[]): Promise<void> {
    this.notifier.onAllRead().catch(this.services.reportError);
    const { imUid } = this.services.currentUser.profile;
    this.mutations.markAllRead(conversations, imUid);
    await this.conversations.clearAllUnread();
  }

  onAppPaused({ keepConnection }: { keepConnection: boolean }): void {
    this.connection.setBackground(true, { keepConnection });
    if (!keepConnection) void this.connection.disconnect();
  }

  onAppResumed(): void {
    this.connection.setBackground(false);
    const { token, address } = this.login.options;
    if (!token || !address) void this.ensureStarted();
  }

  unsentTexts(): Promise<string> {
    return this.store.unsentTexts();
  }

  async end(): Promise<void> {
    banners.dismiss('message');
    banners.dismiss('fresher');
    await this.store.end();
    await this.connection.disconnect({ isLogout: true });
    this.setFirstSync('underway');
    await this.unread.refresh();
    await this.login.end();
  }

  /** Waits until the phone is online. Returns false if the user has logged out in the meantime. */
  private async untilOnline(): Promise<boolean> {
    const { signal } = this.services.currentUser.session;
    await when(() => !this.networkOffline);
    return !signal.aborted;
  }

  private onStoreOpened(): void {
    // Apply the user's pending changes to the database now. After a restart, some of them may not be stored
    // there yet.
    this.chatMutationsOf(this.services);
    void this.unread.refresh();
  }

  private finishFirstSync(result: 'done' | 'failed'): void {
    if (this.firstSync !== 'done') this.setFirstSync(result);
  }

  private setFirstSync(state: ImController['firstSync']): void {
    runInAction(() => {
      this.firstSync = state;
    });
  }

  private onConnectionStatus(status: ConnectionStatus, reasonCode?: number): void {
    runInAction(() => {
      this.networkOffline = this.connection.isOffline;
    });
    switch (status) {
      case ConnectionStatus.connected:
        this.login.onConnected();
        break;
      case ConnectionStatus.synced:
        this.onSynced();
        break;
      case ConnectionStatus.offline:
        this.finishFirstSync('failed');
        break;
      case ConnectionStatus.lost: {
        this.finishFirstSync('failed');
        const wasTokenRefused = reasonCode !== undefined;
        void (wasTokenRefused ? this.login.onTokenRefused() : this.login.onLost());
        break;
      }
      case ConnectionStatus.kicked:
        this.login.onKicked();
        // Open the database, so that the user can continue to read and write while the dialog is open.
        void this.openLocalStore();
        void this.offerToReclaimSession();
    }
  }

  private onSynced(): void {
    this.finishFirstSync(this.gateway.wasSyncAnswered ? 'done' : 'failed');
    runInAction(() => this.syncCount++);
    void mutationQueueOf(this.services).flush();
  }
}
