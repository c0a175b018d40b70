import type { MessageContent } from '@/im/contents';
import { errorType, logFailure } from '../connection/logFailure';
import { type HistoryPage, type HistoryRequest, type MessageRange, PAGE_SIZE } from '../store/History';
import {
  type ChannelKey,
  ChannelType,
  type ExtraChange,
  type MessageChanges,
  type MessageRecord,
  type MessageSearchHit,
  MessageStatus,
  orderSeqOf,
} from '../store/records';
import { ACCEPTED, type RecvPacket, type SendackPacket } from '../wire/packets';
import type { ManagerContext } from './ManagerContext';
import { Outbox, type Sending } from './Outbox';
import { SendResults } from './SendResults';

const noChanges: MessageChanges = { messages: [], conversations: [] };

const MAX_REQUESTS_PER_PAGE = 5;

export interface MessagePage {
  /** Oldest first. */
  messages: MessageRecord[];
  /** False when the chat has no more messages in this direction. */
  hasMore: boolean;
  /** False if some of the page's messages are missing, because the server couldn't be reached. */
  isComplete: boolean;
}

/** Whether the page is empty only because the server couldn't be reached. */
export const hasPageFailed = ({ messages, hasMore }: MessagePage) => hasMore && messages.length === 0;

/** Sends, loads and changes the messages of the signed-in account. */
export class MessageManager {
  private readonly results: SendResults;
  private readonly outbox: Outbox;
  /** Increases whenever the user clears a chat, so that replies to earlier requests can be ignored. */
  private clearings = 0;

  constructor(private readonly context: ManagerContext) {
    this.results = new SendResults(context);
    this.outbox = new Outbox(context, this.results);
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
   * Returns a page of a chat's history. If messages are missing on this phone, first calls `showStored` with
   * the stored messages up to the first gap, and then fetches the missing ones. If the server can't be
   * reached, the page contains only stored messages.
   */
  async syncChannelMessages(
    channel: Pick<ChannelKey, 'channelId'> & Partial<ChannelKey>,
    from: Partial<Pick<HistoryRequest, 'orderSeq' | 'isInclusive' | 'direction' | 'size'>> = {},
    showStored?: (messages: readonly MessageRecord[]) => void,
  ): Promise<MessagePage> {
    const { channelId, channelType = ChannelType.person } = channel;
    const newestPage: HistoryRequest = {
      channelId,
      channelType,
      orderSeq: 0,
      isInclusive: false,
      direction: 'older',
    };
    const request = { ...newestPage, ...from };
    const stored = await this.readStoredPage(request);
    if (stored.missing) showStored?.(messagesBefore(stored.missing, stored.messages));
    const { messages, missing } = await this.fetchMissing(request, stored);
    if (missing) {
      const isComplete = messagesBefore(missing, messages).length === messages.length;
      return { messages, hasMore: true, isComplete };
    }
    return { messages, hasMore: messages.length === (from.size ?? PAGE_SIZE), isComplete: true };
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
    this.clearings++;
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

  private async readStoredPage(request: HistoryRequest): Promise<HistoryPage> {
    return (await this.context.database.call('getHistoryPage', request)) ?? { messages: [] };
  }

  /** Fetches the page's missing messages. If a request fails, the page stays incomplete. */
  private async fetchMissing(request: HistoryRequest, stored: HistoryPage): Promise<HistoryPage> {
    let page = stored;
    for (let requests = 0; page.missing && requests < MAX_REQUESTS_PER_PAGE; requests++) {
      const { limit } = page.missing;
      const fetchedCount = await this.fetch(page.missing);
      // Read the page again even after a failure: the user may have deleted messages during the request.
      page = await this.readStoredPage(request);
      if (fetchedCount === undefined) return page;
      const hasServerMore = fetchedCount >= limit;
      if (!hasServerMore) return { messages: page.messages };
    }
    return page;
  }

  /** Fetches and stores messages. Returns the number of fetched messages, or undefined after a failure. */
  private async fetch(range: MessageRange): Promise<number | undefined> {
    const { api, database, events, ports } = this.context;
    const { clearings } = this;
    const store = database.currentDb;
    try {
      const reply = await api.syncChannelMessages(range);
      // As in `syncMessageExtras`, a reply for the previous account isn't stored.
      if (database.currentDb !== store) return undefined;
      // If a chat was cleared during the request, the reply may still contain its messages, so repeat the
      // request.
      if (clearings !== this.clearings) return this.fetch(range);
      if (!reply) return undefined;
      const accepted = await database.call('saveHistory', reply);
      for (const message of accepted ?? []) events.notifyAccepted(message);
      return reply.length;
    } catch (error) {
      ports.log.error(`Channel sync failed: ${errorType(error)}`);
      return undefined;
    }
  }

  private refresh({ messages, conversations }: MessageChanges = noChanges): readonly MessageRecord[] {
    for (const message of messages) this.context.events.messageRefreshed.notify(message);
    this.context.events.refreshConversations(conversations);
    return messages;
  }
}

/** Returns the messages that come before the missing range when the user scrolls in `direction`. */
function messagesBefore({ start, direction }: MessageRange, messages: readonly MessageRecord[]) {
  const gap = orderSeqOf(start);
  return messages.filter(({ orderSeq }) => (direction === 'older' ? orderSeq > gap : orderSeq < gap));
}
