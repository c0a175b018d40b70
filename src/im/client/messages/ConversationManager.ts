import type { ConversationInfo } from '@/api/schema/gen/im/v1/im_pb';
import { ConnectionStatus } from '../connection/status';
import { withTimeout } from '../connection/withTimeout';
import type { ChannelKey, ConversationEnd, ConversationItem } from '../store/records';
import type { StorePort } from '../store/StorePort';
import type { ManagerContext } from './ManagerContext';

const SYNC_TIMEOUT = 15_000;
/** From so many messages on, the phone was away: they aren't announced one by one. */
const CATCH_UP = 20;
/** So many messages and conversations are stored in one go: a chat that is opened meanwhile waits no longer. */
const PART = 1000;

/** The conversation list of the signed-in account. */
export class ConversationManager {
  /** An answer of the server's on its way into the database. */
  private storing: Promise<unknown> = Promise.resolve();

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
    const { database, api, ports, connection } = this.context;
    const store = database.currentDb;
    if (!store) throw new Error('IM database is not open');
    const { generation } = connection();
    const isCurrent = () => database.currentDb === store && connection().generation === generation;
    connection().notifyStatus(ConnectionStatus.syncing);
    // After a short break in the line, the server would send all of it once more.
    await this.storing;
    const syncKey = await store.call('getSyncKey');
    if (!isCurrent()) return;
    const infos = await withTimeout(ports.clock, SYNC_TIMEOUT, api.syncConversations(syncKey));
    if (!isCurrent()) return;
    if (infos) {
      const storing = this.save(infos, store);
      this.storing = storing.catch(() => {});
      await storing;
    }
    if (isCurrent()) done();
    if (!infos) throw new Error('No answer');
  }

  private async save(infos: Iterable<ConversationInfo>, store: StorePort): Promise<void> {
    const { database, events } = this.context;
    const ends: ConversationEnd[] = [];
    let arrived = 0;
    for (const part of inParts(infos)) {
      const arrivals = await store.call('saveConversationSync', part);
      if (database.currentDb !== store) return;
      arrived += arrivals.messages.length;
      events.announce(arrivals, arrived >= CATCH_UP);
      for (const { channelId, channelType, lastMsgSeq } of part)
        ends.push({ channelId, channelType, lastMsgSeq });
    }
    await store.call('noteSynced', ends);
  }
}

/** In the server's order: the latest show while the others are still being stored. */
function* inParts(infos: Iterable<ConversationInfo>): Generator<ConversationInfo[]> {
  let part: ConversationInfo[] = [];
  let size = 0;
  for (const info of infos) {
    part.push(info);
    size += 1 + info.messages.length;
    if (size < PART) continue;
    yield part;
    part = [];
    size = 0;
  }
  yield part;
}
