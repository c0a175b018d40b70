import { ConnectionStatus } from '../connection/status';
import { withTimeout } from '../connection/withTimeout';
import type { ChannelKey, ConversationItem } from '../store/records';
import type { ManagerContext } from './ManagerContext';

const SYNC_TIMEOUT = 15_000;
/** From so many messages on, the phone was away: they aren't announced one by one. */
const CATCH_UP = 20;

/** The conversation list of the signed-in account. */
export class ConversationManager {
  constructor(private readonly context: ManagerContext) {}

  /** Newest first, each with its channel and last message. */
  async getAll(): Promise<ConversationItem[]> {
    return (await this.context.database.ask('getConversations')) ?? [];
  }

  getConversation(channel: ChannelKey): Promise<ConversationItem | undefined> {
    return this.context.database.ask('getConversation', channel);
  }

  /** Over all conversations that aren't muted, but for those that the user is just reading. */
  async getAllUnreadCount(beingRead: readonly ChannelKey[] = []): Promise<number> {
    return (await this.context.database.ask('getUnreadCount', beingRead)) ?? 0;
  }

  /** The conversation has been read, up to the message in this row if one is named. */
  async updateRedDot(channel: ChannelKey, newestRow?: number): Promise<void> {
    const conversation = await this.context.database.ask('clearUnread', channel, newestRow);
    if (conversation) this.context.events.refreshConversations([conversation]);
  }

  async clearAllUnread(): Promise<void> {
    const changed = await this.context.database.ask('clearAllUnread');
    if (changed) this.context.events.allConversationsCleared.notify();
  }

  /** Takes the conversation off the list until its next message. */
  async deleteConversation(channel: ChannelKey): Promise<void> {
    const changed = await this.context.database.ask('deleteConversation', channel);
    if (changed) this.context.events.conversationDeleted.notify(channel);
  }

  /**
   * Fetches what changed while the phone was away. An answer that comes to another account or after another
   * connect is dropped: the next connect asks again. Fails when the answer has to be asked for once more.
   */
  async syncConversations(done: () => void): Promise<void> {
    const { database, events, api, ports, connection } = this.context;
    const store = database.currentDb;
    if (!store) throw new Error('IM database is not open');
    const { generation } = connection();
    const isCurrent = () => database.currentDb === store && connection().generation === generation;
    connection().notifyStatus(ConnectionStatus.syncing);
    const syncKey = await store.call('getSyncKey');
    if (!isCurrent()) return;
    const infos = await withTimeout(ports.clock, SYNC_TIMEOUT, api.syncConversations(syncKey));
    if (!isCurrent()) return;
    if (infos) {
      const arrivals = await store.call('saveConversationSync', infos);
      if (database.currentDb !== store) return;
      const news = arrivals.messages.length < CATCH_UP ? 'live' : 'catchUp';
      events.announce(arrivals, arrivals.isFirstSync ? 'history' : news);
    }
    if (isCurrent()) done();
    if (!infos) throw new Error('No answer');
  }
}
