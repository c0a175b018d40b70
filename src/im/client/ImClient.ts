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

/** Instant messaging for one account at a time: its connection, its database, and what the app does with them. */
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
      afterConnect: () => this.messages.flushResultUpdates(),
      syncConversations: async (done) => {
        await this.conversations.syncConversations(done);
        void this.messages.storeHistories();
      },
      onLogout: () => this.onLogout(),
    });
  }

  /**
   * Opens the account's database, after which `connection.connect` may follow, once the options say with what and where.
   * False when the account changed. What was `unsentChats` in an earlier one goes on.
   */
  async setup(options: ImOptions, unsentChats?: UnsentChats): Promise<boolean> {
    if (options.uid !== this.options.uid) this.options = options;
    if (this.database.isOpenForCurrentUser) return true;
    if (!(await this.database.openImDatabase())) return false;
    if (unsentChats) await this.database.ask('addUnsentChats', unsentChats);
    await this.messages.resumeSending();
    void this.messages.storeHistories();
    return true;
  }

  /** For whoever leaves, also when nothing has opened his database yet, or another phone had it closed. */
  async getUnsentChats(options: ImOptions): Promise<UnsentChats | undefined> {
    this.options = options;
    if (!(await this.database.openImDatabase())) return undefined;
    await this.messages.storeLogged();
    return this.database.ask('getUnsentChats');
  }

  /** What fails here is made up for when the account's database is opened again. */
  private async onLogout(): Promise<void> {
    const marked = this.database.ask('failWaiting', Number.POSITIVE_INFINITY);
    const closed = this.database.closeImDatabase();
    this.options.uid = '';
    this.options.token = '';
    await Promise.allSettled([marked, closed]);
  }
}
