import { ConnectionStatus } from '../connection/ConnectionStatus';
import { withTimeout } from '../connection/withTimeout';
import type { Arrivals } from '../store/Inbox';
import type { ChannelKey, ConversationItem } from '../store/records';
import type { ArrivalKind } from './ImEvents';
import type { ManagerContext } from './ManagerContext';

/** Long enough for a second, smaller request if the first one times out. */
const SYNC_TIMEOUT_MS = 30_000;
/** If a sync contains at least this many new messages, they are announced as `catchUp` instead of `live`. */
const MIN_CATCH_UP = 20;

/** The conversation list of the signed-in account. */
export class ConversationManager {
  constructor(private readonly context: ManagerContext) {}

  /** All conversations, newest first. */
  async getAll(): Promise<ConversationItem[]> {
    return (await this.context.database.call('getConversations')) ?? [];
  }

  getConversation(channel: ChannelKey): Promise<ConversationItem | undefined> {
    return this.context.database.call('getConversation', channel);
  }

  /**
   * Returns the number of unread messages, except in muted conversations and in those that the user is
   * reading.
   */
  async getAllUnreadCount(beingRead: readonly ChannelKey[] = []): Promise<number> {
    return (await this.context.database.call('getUnreadCount', beingRead)) ?? 0;
  }

  /**
   * Marks the conversation as read. With `newestRow`, messages that were stored after that row stay unread.
   */
  async updateRedDot(channel: ChannelKey, newestRow?: number): Promise<void> {
    const conversation = await this.context.database.call('clearUnread', channel, newestRow);
    this.context.events.refreshConversation(conversation);
  }

  async clearAllUnread(): Promise<void> {
    const changed = await this.context.database.call('clearAllUnread');
    if (changed) this.context.events.allConversationsCleared.notify();
  }

  /** Removes the conversation from the list until the chat gets a new message. */
  async deleteConversation(channel: ChannelKey): Promise<void> {
    const changed = await this.context.database.call('deleteConversation', channel);
    if (changed) this.context.events.conversationDeleted.notify(channel);
  }

  /**
   * Fetches and stores what has changed while the phone was offline. Ignores the reply if the account or the
   * connection has changed in the meantime, because each connection starts its own sync.
   *
   * If the request fails, calls `done` as well, so that the app can show the failure, and then rejects, so that
   * the sync is repeated. After `SYNC_TIMEOUT_MS`, rejects without calling `done`.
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
    const infos = await withTimeout(ports.clock, SYNC_TIMEOUT_MS, api.syncConversations(syncKey));
    if (!isCurrent()) return;
    if (infos) {
      const arrivals = await store.call('saveConversationSync', infos, syncKey);
      if (database.currentDb !== store) return;
      events.announce(arrivals, kindOf(arrivals));
    }
    if (isCurrent()) done();
    if (!infos) throw new Error('No answer');
  }
}

function kindOf({ isBeforeSync, messages }: Arrivals): ArrivalKind {
  if (isBeforeSync) return 'history';
  return messages.length < MIN_CATCH_UP ? 'live' : 'catchUp';
}
