import type { MessageContent } from '@/im/contents';
import { errorType, logFailure } from '../connection/logFailure';
import { type HistoryPage, type HistoryRequest, type MessageRange, PAGE_SIZE } from '../store/History';
import type { MessageChanges } from '../store/ImStore';
import {
  type ChannelKey,
  ChannelType,
  type ExtraChange,
  type MessageRecord,
  type MessageSearchHit,
  MessageStatus,
} from '../store/records';
import { ACCEPTED, type RecvPacket, type SendackPacket } from '../wire/packets';
import type { ManagerContext } from './ManagerContext';
import { Outbox, type Sending } from './Outbox';
import { SendResults } from './SendResults';

const noChanges: MessageChanges = { messages: [], conversations: [] };

/** So many times at most, one page asks the server for what it lacks. */
const MAX_SYNCS = 5;

export interface MessagePage {
  /** Oldest first. */
  messages: MessageRecord[];
  /** False when the chat has no more messages in this direction. */
  hasMore: boolean;
  /** False when the server couldn't be asked for messages that stand between these, or next to them. */
  isComplete: boolean;
}

/** The messages of the signed-in account: sending, receiving, history, and what the user does to them. */
export class MessageManager {
  private readonly results: SendResults;
  private readonly outbox: Outbox;
  /** How often a chat was cleared. */
  private clearings = 0;
  private historiesStored: Promise<void> = Promise.resolve();

  constructor(private readonly context: ManagerContext) {
    this.results = new SendResults(context);
    this.outbox = new Outbox(context, this.results);
  }

  /**
   * Stores the message, shows it (`messageStored`) and hands it to the connection, which sends it as soon as it
   * can, in a later run if this one ends. How that ends comes as `messageRefreshed`. Fails when the message couldn't
   * be stored. `wasDraft`: the chat's draft has become this message.
   */
  sendMessage(content: MessageContent, channel: ChannelKey, wasDraft?: boolean): Promise<Sending> {
    return this.outbox.send(content, channel, wasDraft);
  }

  /** Delivers what was sent before the database opened, and what earlier runs of the app have left unsent. */
  resumeSending(): Promise<void> {
    return this.outbox.resume();
  }

  /** Moves what was sent before the database opened into it, without delivering it. */
  storeLogged(): Promise<void> {
    return this.outbox.storeLogged();
  }

  /** Sends a failed message again. Does nothing for one that the server has. */
  resend(message: MessageRecord): Promise<void> {
    return this.outbox.resend(message);
  }

  /**
   * A page of a chat's history; what the phone doesn't have comes from the server. Without the server, the page is
   * what the phone has. `showStored` gets that at once, up to the first gap, when the server has to be asked.
   */
  async syncChannelMessages(
    channel: Pick<ChannelKey, 'channelId'> & Partial<ChannelKey>,
    from: Partial<Pick<HistoryRequest, 'orderSeq' | 'contain' | 'direction' | 'size'>> = {},
    showStored?: (messages: readonly MessageRecord[]) => void,
  ): Promise<MessagePage> {
    const { channelId, channelType = ChannelType.person } = channel;
    const request = {
      channelId,
      channelType,
      orderSeq: 0,
      contain: false,
      direction: 'older' as const,
      ...from,
    };
    let isExhausted = false;
    for (let syncs = 0; ; syncs++) {
      const page = await this.context.database.ask('getHistoryPage', request);
      const { messages, missing } = page ?? ({ messages: [] } satisfies HistoryPage);
      if (!missing || isExhausted)
        return { messages, hasMore: messages.length === (from.size ?? PAGE_SIZE), isComplete: true };
      if (syncs === 0) showStored?.(messages.filter((message) => liesBefore(message, missing)));
      const fetched = syncs < MAX_SYNCS ? await this.fetch(missing) : undefined;
      if (fetched === undefined)
        return {
          messages,
          hasMore: true,
          isComplete: messages.every((message) => liesBefore(message, missing)),
        };
      isExhausted = fetched < missing.limit;
    }
  }

  getWithClientMsgNo(clientMsgNo: string): Promise<MessageRecord | undefined> {
    return this.context.database.ask('getMessage', clientMsgNo);
  }

  /** The number of the newest message that the server gave to the channel, as far as the phone knows. */
  async getMaxMessageSeq(channel: ChannelKey): Promise<number> {
    return (await this.context.database.ask('getMaxMessageSeq', channel)) ?? 0;
  }

  /**
   * Stores the histories that the first sync has brought, also in an earlier run of the app. It stores one chat at a
   * time, so that other database calls don't have to wait.
   */
  storeHistories(): Promise<void> {
    const { database, ports } = this.context;
    const storeAll = async () => {
      while (await database.ask('unpackHistories'));
    };
    this.historiesStored = this.historiesStored.then(() =>
      logFailure(ports.log, 'Storing histories failed: ', storeAll),
    );
    return this.historiesStored;
  }

  /** Returns at most 100 chats with matching messages, newest first. After a first login, it waits for all histories. */
  async search(keyword: string): Promise<MessageSearchHit[]> {
    await this.storeHistories();
    return (await this.context.database.ask('search', keyword)) ?? [];
  }

  /** Keeps a changed content with a stored message: a file's new place, an answered request. */
  async updateContent(clientMsgNo: string, content: MessageContent, notify = false): Promise<void> {
    const message = await this.context.database.ask('updateContent', clientMsgNo, content);
    if (message && notify) this.context.events.messageRefreshed.notify(message);
  }

  /** Keeps what happened to messages on the server's side: read, recalled, burned. */
  async saveMessageExtras(changes: readonly ExtraChange[]): Promise<void> {
    this.refresh(await this.context.database.ask('saveMessageExtras', changes));
  }

  /** Asks the server what happened to the channel's messages since the last time. Gives those that changed. */
  async syncMessageExtras(channel: ChannelKey): Promise<readonly MessageRecord[]> {
    const { database, api } = this.context;
    const version = await database.ask('getMaxExtraVersion', channel);
    const extras = version === undefined ? undefined : await api.syncMessageExtras(channel, version);
    return extras ? this.refresh(await database.ask('saveExtraSync', extras, channel)) : [];
  }

  /** Nothing of the user's own keeps apart any more what he wrote there in vain. */
  async reopenRefused(channel: ChannelKey): Promise<void> {
    this.refresh(await this.context.database.ask('reopenRefused', channel));
  }

  /** One that hasn't left yet never does. */
  async deleteWithClientMsgNo(clientMsgNo: string): Promise<void> {
    const { database, events } = this.context;
    this.outbox.cancel((message) => message.clientMsgNo === clientMsgNo);
    const deletion = await database.ask('deleteMessage', clientMsgNo);
    if (!deletion?.isDeleted) return;
    events.messageDeleted.notify(clientMsgNo);
    if (deletion.conversation) events.refreshConversations([deletion.conversation]);
  }

  /** The server doesn't let go of a deleted message. */
  async restoreWithClientMsgNo(clientMsgNo: string): Promise<void> {
    const { database, events } = this.context;
    const restored = await database.ask('restoreMessage', clientMsgNo);
    if (!restored) return;
    events.newMessages.notify([restored.message], 'history');
    events.refreshConversations([restored.conversation]);
  }

  /** Up to a number of the server's, and what hasn't left yet. */
  async clearChannelMessages(channel: ChannelKey, newestSeq?: number): Promise<void> {
    const { database, events } = this.context;
    const { channelId, channelType } = channel;
    this.clearings++;
    this.outbox.cancel((message) => message.channelId === channelId && message.channelType === channelType);
    const clearing = await database.ask('clearChannelMessages', channel, newestSeq);
    if (!clearing?.isCleared) return;
    events.channelCleared.notify(channel);
    if (clearing.conversation) events.refreshConversations([clearing.conversation]);
  }

  // For the connection

  async onRecv(packets: readonly RecvPacket[]): Promise<void> {
    const { database, events } = this.context;
    const store = database.currentDb;
    if (!store) throw new Error('IM database is not open');
    const arrivals = await store.call('receive', packets);
    if (database.currentDb === store) events.announce(arrivals);
  }

  onSendack({ messageId, messageSeq, reasonCode }: SendackPacket, message: MessageRecord): Promise<void> {
    const status = reasonCode;
    if (status !== ACCEPTED) return this.results.onSendResult({ ...message, status });
    const orderSeq = messageSeq * 1000 || message.orderSeq;
    // Whatever it waited for: others get it with this time, and from now on it can be recalled.
    const timestamp = Math.floor(this.context.ports.clock.now() / 1000);
    return this.results.onSendResult({ ...message, messageId, messageSeq, orderSeq, timestamp, status });
  }

  onSendFailed(message: MessageRecord): Promise<void> {
    return this.results.onSendResult({ ...message, status: MessageStatus.failed });
  }

  flushResultUpdates(): Promise<void> {
    return this.results.flushResultUpdates();
  }

  /** Gives the number of messages that came and are stored now; none when that failed. */
  private async fetch(range: MessageRange): Promise<number | undefined> {
    const { api, database, events, ports } = this.context;
    const { clearings } = this;
    try {
      const reply = await api.syncChannelMessages(range);
      if (!reply) return undefined;
      // What the user has cleared since would come back.
      if (clearings !== this.clearings) return this.fetch(range);
      const accepted = await database.ask('saveHistory', reply);
      for (const message of accepted ?? []) events.noteAccepted(message);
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

/** Whether whoever reads in this direction meets the message before the first missing one. */
function liesBefore({ orderSeq }: MessageRecord, { start, direction }: MessageRange): boolean {
  return direction === 'older' ? orderSeq > start * 1000 : orderSeq < start * 1000;
}
