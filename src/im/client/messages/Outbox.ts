import { isMediaContent, type MessageContent, searchText } from '@/im/contents';
import { encodeMessagePayload } from '@/im/contents/payload';
import { errorType } from '../connection/logFailure';
import { randomUuid } from '../randomUuid';
import { emptyMessage } from '../store/messageFromServer';
import { type ChannelKey, type MessageRecord, MessageStatus, MIN_SENDING_ORDER_SEQ } from '../store/records';
import type { StorePort } from '../store/StorePort';
import { Deliveries } from './Deliveries';
import type { Listeners } from './Listeners';
import type { ManagerContext } from './ManagerContext';
import type { SendResults } from './SendResults';
import { type UnstoredMessage, UnstoredMessages } from './UnstoredMessages';

/** After a restart, the app doesn't send older messages automatically, because they may be outdated. */
const MAX_AGE_SECONDS = 24 * 60 * 60;
/**
 * If the user resends a message that is older than this, the app uploads its file again. Otherwise, the
 * server might delete the old file before the receiver opens it.
 */
const MAX_UPLOAD_AGE_SECONDS = 24 * 60 * 60;

/** A stored message that is being sent. */
export interface Sending {
  /**
   * Resolves when the message's files are uploaded and the message was handed to the connection. Rejects if
   * that fails. If the database isn't open yet, resolves immediately.
   */
  readonly handedOff: Promise<void>;
}

/**
 * Stores the messages that the user sends, and delivers them. Messages that the user writes before the database
 * is open are kept in `unstored`, until `resume` moves them to the database.
 */
export class Outbox {
  private readonly unstored: UnstoredMessages;
  private readonly deliveries: Deliveries;
  private readonly resending = new Map<string, Promise<void>>();
  /** The open database, after `resume` has moved the unstored messages there. */
  private resumedStore?: StorePort;
  /**
   * The `orderSeq` of the last message that was written before `resume`. This value is higher than any in the
   * database, so that these messages come last in their chat.
   */
  private lastUnstoredOrderSeq = 2 * MIN_SENDING_ORDER_SEQ + 1;

  constructor(
    private readonly context: ManagerContext,
    private readonly results: SendResults,
  ) {
    this.deliveries = new Deliveries(context, results);
    this.unstored = new UnstoredMessages(context.ports.preferences);
  }

  /**
   * Stores a message, and delivers it in the background, if necessary after a restart of the app. With
   * `wasDraft`, also deletes the chat's draft.
   */
  async send(content: MessageContent, channel: ChannelKey, wasDraft?: boolean): Promise<Sending> {
    const { database, events, options } = this.context;
    if (options().uid === '') throw new Error('IM account is not ready');
    const message = this.newMessage(content, channel);
    const store = database.currentDb;
    if (!store || store !== this.resumedStore) {
      this.keepUntilResume(message);
      return { handedOff: Promise.resolve() };
    }
    const unstored = { message, wasDraft };
    this.unstored.add(unstored);
    try {
      const saved = await this.save(unstored, store, events.messageStored);
      return { handedOff: this.deliverInBackground(saved, store) };
    } finally {
      this.unstored.remove(message);
    }
  }

  /**
   * Sends messages that were written before the database was open, and unsent messages from earlier runs of
   * the app.
   */
  async resume(): Promise<void> {
    const { database, options } = this.context;
    const { uid } = options();
    const store = database.currentDb;
    if (!store) return;
    // Read the list again for each message, because the user can write and delete messages in the meantime.
    for (let next = this.unstored.oldest(uid); next; next = this.unstored.oldest(uid)) {
      await this.moveToStore(next, store);
    }
    // Don't `await` anything between the next two lines: a message that is sent in between would be delivered
    // twice.
    this.resumedStore = store;
    const unsent = await store.call('failUnsent', this.now() - MAX_AGE_SECONDS);
    for (const message of unsent) void this.deliverInBackground(message, store);
  }

  /**
   * Cancels the messages for which `shouldCancel` returns true. Returns whether the database hadn't stored
   * some of them yet.
   */
  cancel(shouldCancel: (message: MessageRecord) => boolean): boolean {
    const { connection, options } = this.context;
    this.deliveries.cancel(shouldCancel);
    connection().cancelSends(shouldCancel);
    return this.unstored.removeAll(options().uid, shouldCancel);
  }

  /** Call this on logout. Unsent messages stay stored until the account's next login. */
  stop(): void {
    this.deliveries.cancel(() => true);
  }

  /** Sends a failed message again. If the message is already being sent again, returns the same promise. */
  resend(message: MessageRecord): Promise<void> {
    const running = this.resending.get(message.clientMsgNo);
    if (running) return running;
    const resending = this.startResend(message).finally(() => this.resending.delete(message.clientMsgNo));
    this.resending.set(message.clientMsgNo, resending);
    return resending;
  }

  private keepUntilResume(message: MessageRecord): void {
    // With `wasDraft`, storing the message would delete the chat's draft. Keep the draft in the database,
    // because the user hasn't seen it yet.
    this.unstored.add({ message, wasDraft: false });
    // Keep this number odd. The multiples of `ORDER_SEQ_STEP`, which are even, belong to messages with a
    // sequence number from the server.
    this.lastUnstoredOrderSeq += 2;
    this.context.events.messageStored.notify({ ...message, orderSeq: this.lastUnstoredOrderSeq });
  }

  private async moveToStore(unstored: UnstoredMessage, store: StorePort): Promise<void> {
    const { database, events } = this.context;
    // Only log the error. Saving fails if the app was killed after the message was saved, but before it was
    // removed from the unstored messages.
    await this.save(unstored, store, events.messageRefreshed).catch(this.logFailure);
    database.assertCurrent(store, 'message preparation');
    this.unstored.remove(unstored.message);
  }

  private async save(
    { message, wasDraft }: UnstoredMessage,
    store: StorePort,
    listeners: Listeners<[MessageRecord]>,
  ): Promise<MessageRecord> {
    const { database, events } = this.context;
    const { assigned, conversation } = await store.call('storeOutgoing', message, wasDraft);
    database.assertCurrent(store, 'message preparation');
    const saved = { ...message, ...assigned };
    listeners.notify(saved);
    events.refreshConversation(conversation);
    return saved;
  }

  private deliverInBackground(message: MessageRecord, store: StorePort): Promise<void> {
    const delivery = this.deliveries.deliver(message, store);
    delivery.catch(this.logFailure);
    return delivery;
  }

  private async startResend({ clientMsgNo, fromUid, timestamp }: MessageRecord): Promise<void> {
    const { database, events, options } = this.context;
    const store = database.currentDb;
    if (!store || fromUid !== options().uid)
      throw new Error('Cannot retry a message from another/closed account');
    if (this.results.isSent(clientMsgNo)) return;
    const resent = await store.call('startResend', clientMsgNo, this.now());
    database.assertCurrent(store, 'message preparation');
    if (!resent) throw new Error('Original retry message is missing');
    const { message, conversation } = resent;
    if (message.status === MessageStatus.sent) return;
    this.results.forget(clientMsgNo);
    events.messageRefreshed.notify(message);
    events.refreshConversation(conversation);
    const needsNewUpload = this.now() - timestamp > MAX_UPLOAD_AGE_SECONDS;
    await this.deliveries.deliver(needsNewUpload ? await this.forgetUpload(message, store) : message, store);
  }

  private async forgetUpload(message: MessageRecord, store: StorePort): Promise<MessageRecord> {
    const { body, clientMsgNo } = message;
    if (!isMediaContent(body) || body.url === '') return message;
    return (await store.call('updateContent', clientMsgNo, { ...body, url: '' })) ?? message;
  }

  private newMessage(content: MessageContent, { channelId, channelType }: ChannelKey): MessageRecord {
    const { options, ports } = this.context;
    return {
      ...emptyMessage,
      // In this protocol, ids that phones generate end with 5.
      clientMsgNo: `${randomUuid(ports.randomBytes)}5`,
      timestamp: this.now(),
      fromUid: options().uid,
      channelId,
      channelType,
      type: content.type,
      content: encodeMessagePayload(content),
      body: content,
      searchableWord: searchText(content),
    };
  }

  /** The current time in seconds. */
  private now(): number {
    return Math.floor(this.context.ports.clock.now() / 1000);
  }

  private readonly logFailure = (error: unknown): void => {
    this.context.ports.log.error(`Sending failed: ${errorType(error)}`);
  };
}
