import type { MessageContent } from '@/im/contents';
import { logFailure } from '../connection/logFailure';
import {
  type ChannelKey,
  type ExtraChange,
  type MessageChanges,
  type MessageRecord,
  type MessageSearchHit,
  MessageStatus,
  orderSeqOf,
} from '../store/records';
import { ACCEPTED, type RecvPacket, type SendackPacket } from '../wire/packets';
import { HistoryLoader, type MessagePage, type PageStart } from './HistoryLoader';
import type { ManagerContext } from './ManagerContext';
import { Outbox, type Sending } from './Outbox';
import { SendResults } from './SendResults';

const noChanges: MessageChanges = { messages: [], conversations: [] };

/** Sends, loads and changes the messages of the signed-in account. */
export class MessageManager {
  private readonly results: SendResults;
  private readonly outbox: Outbox;
  private readonly history: HistoryLoader;

  constructor(private readonly context: ManagerContext) {
    this.results = new SendResults(context);
    this.outbox = new Outbox(context, this.results);
    this.history = new HistoryLoader(context);
  }

  /**
   * Stores a message, and sends it as soon as possible, if necessary after a restart of the app. Notifies
   * `messageStored`, and later `messageRefreshed` with the result. Rejects if the message can't be stored.
   * With `wasDraft`, also deletes the chat's draft.
   */
  sendMessage(content: MessageContent, channel: ChannelKey, wasDraft?: boolean): Promise<Sending> {
    return this.outbox.send(content, channel, wasDraft);
  }

  /**
   * Sends messages that were written before the database was open, and unsent messages from earlier runs of
   * the app.
   */
  resumeSending(): Promise<void> {
    return this.outbox.resume();
  }

  /** Call this on logout. Unsent messages stay stored until the account's next login. */
  stopSending(): void {
    this.outbox.stop();
  }

  /** Sends a failed message again, unless the server already has it. */
  resend(message: MessageRecord): Promise<void> {
    return this.outbox.resend(message);
  }

  /**
   * Returns a page of a chat's history, by default the newest one. If messages are missing on this phone, first
   * calls `showStored` with the stored messages up to the first gap, and then fetches the missing ones. If the
   * server can't be reached, the page contains only stored messages.
   */
  syncChannelMessages(
    channel: Pick<ChannelKey, 'channelId'> & Partial<ChannelKey>,
    from?: PageStart,
    showStored?: (messages: readonly MessageRecord[]) => void,
  ): Promise<MessagePage> {
    return this.history.load(channel, from, showStored);
  }

  getWithClientMsgNo(clientMsgNo: string): Promise<MessageRecord | undefined> {
    return this.context.database.call('getMessage', clientMsgNo);
  }

  /** Returns the sequence number of the newest stored message in the channel, or 0. */
  async getMaxMessageSeq(channel: ChannelKey): Promise<number> {
    return (await this.context.database.call('getMaxMessageSeq', channel)) ?? 0;
  }

  /**
   * Stores the chat histories from the first sync. If the app was closed in the meantime, continues with the
   * remaining chats. Other database calls can run in between.
   */
  storeHistories(): Promise<void> {
    const { database, ports } = this.context;
    return logFailure(ports.log, 'Storing histories failed: ', async () => {
      while (await database.call('unpackHistories'));
    });
  }

  /**
   * Returns the groups with a matching name, followed by at most 100 chats with matching messages, newest
   * first. If the histories from the first sync aren't stored yet, calls `showFirst` with the results so far,
   * and then waits for the histories.
   */
  async search(
    keyword: string,
    showFirst?: (hits: readonly MessageSearchHit[]) => void,
  ): Promise<readonly MessageSearchHit[]> {
    const { database } = this.context;
    const find = async () => (await database.call('search', keyword)) ?? [];
    const areHistoriesMissing = await database.call('unpackHistories');
    if (areHistoriesMissing) {
      showFirst?.(await find());
      await this.storeHistories();
    }
    return find();
  }

  /** Changes the content of a stored message, for example to record the user's answer to a request. */
  async updateContent(clientMsgNo: string, content: MessageContent): Promise<void> {
    const message = await this.context.database.call('updateContent', clientMsgNo, content);
    if (message) this.context.events.messageRefreshed.notify(message);
  }

  /** Stores changes to messages that were already sent, such as recalls. */
  async saveMessageExtras(changes: readonly ExtraChange[]): Promise<void> {
    this.refresh(await this.context.database.call('saveMessageExtras', changes));
  }

  /**
   * Fetches recalls and other changes to the channel's messages since the last call. Returns the changed
   * messages.
   */
  async syncMessageExtras(channel: ChannelKey): Promise<readonly MessageRecord[]> {
    const { database, api } = this.context;
    const store = database.currentDb;
    const version = await database.call('getMaxExtraVersion', channel);
    const extras = version === undefined ? undefined : await api.syncMessageExtras(channel, version);
    // If the user has switched accounts during the request, the open database belongs to the next account.
    if (!extras || database.currentDb !== store) return [];
    return this.refresh(await database.call('saveExtraSync', extras, channel));
  }

  /**
   * Marks refused messages as failed, so that the user can send them again. Call this after the user has
   * unblocked the receiver.
   */
  async reopenRefused(channel: ChannelKey): Promise<void> {
    this.refresh(await this.context.database.call('reopenRefused', channel));
  }

  /** Deletes a message from this phone. If the message hasn't been sent yet, cancels sending it. */
  async deleteWithClientMsgNo(clientMsgNo: string): Promise<void> {
    const { database, events } = this.context;
    const wasUnstored = this.outbox.cancel((message) => message.clientMsgNo === clientMsgNo);
    const deletion = await database.call('deleteMessage', clientMsgNo);
    if (!deletion?.isDeleted && !wasUnstored) return;
    events.messageDeleted.notify(clientMsgNo);
    events.refreshConversation(deletion?.conversation);
  }

  /** Restores a deleted message, because the server has refused to delete it. */
  async restoreWithClientMsgNo(clientMsgNo: string): Promise<void> {
    const { database, events } = this.context;
    const restored = await database.call('restoreMessage', clientMsgNo);
    if (!restored) return;
    events.newMessages.notify([restored.message], 'history');
    events.refreshConversation(restored.conversation);
  }

  /** Deletes a chat's messages up to the sequence number `newestSeq`, and all of its unsent messages. */
  async clearChannelMessages(channel: ChannelKey, newestSeq?: number): Promise<void> {
    const { database, events } = this.context;
    const { channelId, channelType } = channel;
    this.history.repeatRequests();
    this.outbox.cancel((message) => message.channelId === channelId && message.channelType === channelType);
    const clearing = await database.call('clearChannelMessages', channel, newestSeq);
    if (!clearing?.isCleared) return;
    events.channelCleared.notify(channel);
    events.refreshConversation(clearing.conversation);
  }

  // Called by the connection

  async onRecv(packets: readonly RecvPacket[]): Promise<void> {
    const { database, events } = this.context;
    const store = database.currentDb;
    if (!store) throw new Error('IM database is not open');
    const arrivals = await store.call('receive', packets);
    if (database.currentDb === store) events.announce(arrivals, arrivals.isBeforeSync ? 'early' : 'live');
  }

  onSendack({ messageId, messageSeq, reasonCode }: SendackPacket, message: MessageRecord): Promise<void> {
    const status = reasonCode;
    if (status !== ACCEPTED) return this.results.onSendResult({ ...message, status });
    const orderSeq = orderSeqOf(messageSeq) || message.orderSeq;
    // Like the server, use the time at which the message was accepted, because the time limit for recalls
    // starts then.
    const timestamp = Math.floor(this.context.ports.clock.now() / 1000);
    return this.results.onSendResult({ ...message, messageId, messageSeq, orderSeq, timestamp, status });
  }

  onSendFailed(message: MessageRecord): Promise<void> {
    return this.results.onSendResult({ ...message, status: MessageStatus.failed });
  }

  flushResultUpdates(): Promise<void> {
    return this.results.flushResultUpdates();
  }

  private refresh({ messages, conversations }: MessageChanges = noChanges): readonly MessageRecord[] {
    for (const message of messages) this.context.events.messageRefreshed.notify(message);
    this.context.events.refreshConversations(conversations);
    return messages;
  }
}
