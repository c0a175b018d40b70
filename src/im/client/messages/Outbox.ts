import { isMediaContent, type MessageContent, searchText } from '@/im/contents';
import { encodeForSending, encodeMessagePayload } from '@/im/contents/payload';
import { errorType } from '../connection/logFailure';
import { randomUuid } from '../randomUuid';
import { emptyMessage } from '../store/messageFromServer';
import { type ChannelKey, type MessageRecord, MessageStatus, MIN_SENDING_ORDER_SEQ } from '../store/records';
import type { StorePort } from '../store/StorePort';
import { wait } from '../wait';
import { FileUploads, UploadFailure } from './FileUploads';
import type { Listeners } from './Listeners';
import type { ManagerContext } from './ManagerContext';
import { SendOrder, type Turn } from './SendOrder';
import type { SendResults } from './SendResults';
import { type LogEntry, WriteAheadLog } from './WriteAheadLog';

/**
 * How long text messages wait for the upload of an earlier file. This is enough for photos and voice
 * messages.
 */
const MAX_WAIT_FOR_FILE_MS = 5000;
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

/** A message that hasn't been handed to the connection yet. */
interface Delivery {
  readonly message: MessageRecord;
  readonly abortController: AbortController;
}

/**
 * Stores the messages that the user sends, uploads their files, and hands them to the connection in order.
 */
export class Outbox {
  private readonly resending = new Map<string, Promise<void>>();
  private readonly log: WriteAheadLog;
  /**
   * Set once the database contains all messages from the log. Until then, new messages are only added to the
   * log.
   */
  private readyStore?: StorePort;
  /**
   * The `orderSeq` of the last logged message. This value is higher than any in the database, so that logged
   * messages come last in their chat.
   */
  private lastLoggedOrderSeq = 2 * MIN_SENDING_ORDER_SEQ + 1;
  private readonly files: FileUploads;
  private readonly deliveries = new Set<Delivery>();
  private readonly order = new SendOrder();

  constructor(
    private readonly context: ManagerContext,
    private readonly results: SendResults,
  ) {
    this.files = new FileUploads(context);
    this.log = new WriteAheadLog(context.ports.preferences);
  }

  /**
   * Stores a message in the database, or in the log if the database isn't open yet. Then sends the message in
   * the background, if necessary after a restart of the app.
   */
  async send(content: MessageContent, channel: ChannelKey, wasDraft?: boolean): Promise<Sending> {
    const { database, options } = this.context;
    const { uid } = options();
    if (uid === '') throw new Error('IM account is not ready');
    const message = this.newMessage(content, channel, uid);
    const store = database.currentDb;
    const isStoreReady = store !== undefined && store === this.readyStore;
    return isStoreReady ? this.storeAndDeliver([message, wasDraft], store) : this.logUntilOpen(message);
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
    // Read the log again for each message, because the user can write and delete messages in the meantime.
    for (let [entry] = this.log.entriesOf(uid); entry; [entry] = this.log.entriesOf(uid))
      await this.storeLogged(entry, store);
    // Don't `await` anything between the next two lines: a message that is sent in between would be delivered
    // twice.
    this.readyStore = store;
    const unsent = await store.call('failUnsent', this.now() - MAX_AGE_SECONDS);
    for (const message of unsent) this.deliver(message, store).catch(this.logFailure);
  }

  /**
   * Cancels the messages for which `shouldCancel` returns true. Returns whether any of them was in the log.
   */
  cancel(shouldCancel: (message: MessageRecord) => boolean): boolean {
    for (const { message, abortController } of this.deliveries) {
      if (shouldCancel(message)) abortController.abort();
    }
    this.context.connection().cancelSends(shouldCancel);
    return this.log.remove(shouldCancel, this.context.options().uid);
  }

  /** Call this on logout. Unsent messages stay stored until the account's next login. */
  stop(): void {
    for (const { abortController } of this.deliveries) abortController.abort();
  }

  /** Sends a failed message again. If the message is already being sent again, returns the same promise. */
  resend(message: MessageRecord): Promise<void> {
    const running = this.resending.get(message.clientMsgNo);
    if (running) return running;
    const resending = this.startResend(message).finally(() => this.resending.delete(message.clientMsgNo));
    this.resending.set(message.clientMsgNo, resending);
    return resending;
  }

  private async storeAndDeliver(entry: LogEntry, store: StorePort): Promise<Sending> {
    const [{ clientMsgNo, fromUid }] = entry;
    this.log.add(entry);
    try {
      const stored = await this.store(entry, store, this.context.events.messageStored);
      const handedOff = this.deliver(stored, store);
      handedOff.catch(this.logFailure);
      return { handedOff };
    } finally {
      this.log.remove((message) => message.clientMsgNo === clientMsgNo, fromUid);
    }
  }

  /** Keeps a message in the log until the database is open and `resume` sends it. */
  private logUntilOpen(message: MessageRecord): Sending {
    // With `wasDraft`, storing the message would delete the chat's draft. Keep the draft in the database,
    // because the user hasn't seen it yet.
    const wasDraft = false;
    this.log.add([message, wasDraft]);
    // Keep this number odd. The multiples of `ORDER_SEQ_STEP`, which are even, belong to messages with a
    // sequence number from the server.
    this.lastLoggedOrderSeq += 2;
    this.context.events.messageStored.notify({ ...message, orderSeq: this.lastLoggedOrderSeq });
    return { handedOff: Promise.resolve() };
  }

  /** Moves a message from the log to the database. */
  private async storeLogged(entry: LogEntry, store: StorePort): Promise<void> {
    const { database, events } = this.context;
    const [{ clientMsgNo, fromUid }] = entry;
    // Only log the error. Storing fails if the app was killed after the message was stored, but before it was
    // removed from the log.
    await this.store(entry, store, events.messageRefreshed).catch(this.logFailure);
    database.assertCurrent(store, 'message preparation');
    this.log.remove((message) => message.clientMsgNo === clientMsgNo, fromUid);
  }

  private async store(
    [message, wasDraft]: LogEntry,
    store: StorePort,
    listeners: Listeners<[MessageRecord]>,
  ): Promise<MessageRecord> {
    const { database, events } = this.context;
    const { assigned, conversation } = await store.call('storeOutgoing', message, wasDraft);
    database.assertCurrent(store, 'message preparation');
    const stored = { ...message, ...assigned };
    listeners.notify(stored);
    events.refreshConversation(conversation);
    return stored;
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
    const sending = needsNewUpload ? await this.forgetUpload(message, store) : message;
    await this.deliver(sending, store);
  }

  private async forgetUpload(message: MessageRecord, store: StorePort): Promise<MessageRecord> {
    const { body, clientMsgNo } = message;
    if (!isMediaContent(body) || body.url === '') return message;
    return (await store.call('updateContent', clientMsgNo, { ...body, url: '' })) ?? message;
  }

  private deliver(message: MessageRecord, store: StorePort): Promise<void> {
    return this.order.add(
      message,
      (turn) => this.handOver(message, store, turn),
      () => this.waitForFile(store),
    );
  }

  private async waitForFile(store: StorePort): Promise<void> {
    await this.files.untilConnected(store).catch(() => {});
    await wait(this.context.ports.clock, MAX_WAIT_FOR_FILE_MS);
  }

  /**
   * Uploads the message's files and hands the message to the connection. Both steps wait until it is the
   * message's turn. Marks the message as failed if any of this fails while the database stays open.
   */
  private async handOver(message: MessageRecord, store: StorePort, turn: Turn): Promise<void> {
    const abortController = new AbortController();
    const delivery = { message, abortController };
    const { signal } = abortController;
    this.deliveries.add(delivery);
    try {
      await turn.upload;
      const uploaded = await this.files.upload(message, store, signal);
      await turn.handOver;
      signal.throwIfAborted();
      this.context.database.assertCurrent(store, 'message preparation');
      // Encode the content again, because the stored payload contains the paths of local files.
      this.context.connection().enqueueSend({ ...uploaded, content: encodeForSending(uploaded.body) });
    } catch (error) {
      if (signal.aborted) return;
      const status = error instanceof UploadFailure ? error.status : MessageStatus.failed;
      // If the database was reopened in the meantime, the user may already be sending the message again.
      const isStoreOpen = this.context.database.currentDb === store;
      if (isStoreOpen) await this.results.onSendResult({ ...message, status });
      throw error;
    } finally {
      this.deliveries.delete(delivery);
    }
  }

  /** The current time in seconds. */
  private now(): number {
    return Math.floor(this.context.ports.clock.now() / 1000);
  }

  private readonly logFailure = (error: unknown): void => {
    this.context.ports.log.error(`Sending failed: ${errorType(error)}`);
  };

  private newMessage(
    content: MessageContent,
    { channelId, channelType }: ChannelKey,
    uid: string,
  ): MessageRecord {
    return {
      ...emptyMessage,
      // In this protocol, ids that phones generate end with 5.
      clientMsgNo: `${randomUuid(this.context.ports.randomBytes)}5`,
      timestamp: this.now(),
      fromUid: uid,
      channelId,
      channelType,
      type: content.type,
      content: encodeMessagePayload(content),
      body: content,
      searchableWord: searchText(content),
    };
  }
}
