import { ConnectionManager } from './connection/ConnectionManager';
import { ImOptions } from './ImOptions';
import { ChannelManager } from './messages/ChannelManager';
import { ConversationManager } from './messages/ConversationManager';
import type { ImApi } from './messages/ImApi';
import { ImEvents } from './messages/ImEvents';
import type { ManagerContext } from './messages/ManagerContext';
import { MessageManager } from './messages/MessageManager';
import type { ImPorts } from './ports';
import { ImDatabase } from './store/ImDatabase';
import type { UnsentChats } from './store/records';
import type { OpenStore } from './store/StorePort';

/**
 * The client for the chat server: sends and receives the messages of the signed-in account, and stores them on
 * the phone. `ImController` starts it and passes its events to the app.
 */
export class ImClient {
  options = new ImOptions();
  readonly events: ImEvents;
  readonly database: ImDatabase;
  readonly connection: ConnectionManager;
  readonly messages: MessageManager;
  readonly conversations: ConversationManager;
  readonly channels: ChannelManager;

  constructor(ports: ImPorts, openStore: OpenStore, api: ImApi) {
    const options = () => this.options;
    this.events = new ImEvents(ports.log);
    this.database = new ImDatabase(options, openStore, ports.preferences);
    const { events, database } = this;
    const context: ManagerContext = {
      ports,
      options,
      database,
      events,
      api,
      connection: () => this.connection,
    };
    this.messages = new MessageManager(context);
    this.conversations = new ConversationManager(context);
    this.channels = new ChannelManager(context);
    this.connection = new ConnectionManager(ports, options, {
      onRecv: (packets) => this.messages.onRecv(packets),
      onSendack: (packet, message) => this.messages.onSendack(packet, message),
      onSendFailed: (message) => this.messages.onSendFailed(message),
      onConnected: () => this.messages.flushResultUpdates(),
      syncConversations: async (done) => {
        await this.conversations.syncConversations(done);
        void this.messages.storeHistories();
      },
      onLogout: () => this.onLogout(),
    });
  }

  /**
   * Opens the account's database, and restores `unsentChats`: the messages and drafts that were saved before
   * the last logout. Call this before `connection.connect`. Returns false if the account has changed in the
   * meantime.
   */
  async setup(options: ImOptions, unsentChats?: UnsentChats): Promise<boolean> {
    if (options.uid !== this.options.uid) this.options = options;
    if (this.database.isOpenForCurrentUser) return true;
    if (!(await this.database.openImDatabase())) return false;
    if (unsentChats) await this.database.call('addUnsentChats', unsentChats);
    await this.messages.resumeSending();
    void this.messages.storeHistories();
    return true;
  }

  /**
   * Reads the unsent messages and drafts before a logout deletes the database. Opens the database if
   * necessary.
   */
  async getUnsentChats(options: ImOptions): Promise<UnsentChats | undefined> {
    this.options = options;
    return (await this.database.openImDatabase()) ? this.database.call('getUnsentChats') : undefined;
  }

  /** Never rejects, so that a failure doesn't interrupt the logout. */
  private async onLogout(): Promise<void> {
    this.messages.stopSending();
    const marked = this.database.call('failUnsent', Number.POSITIVE_INFINITY);
    const closed = this.database.closeImDatabase();
    this.options.uid = '';
    this.options.token = '';
    await Promise.allSettled([marked, closed]);
  }
}
