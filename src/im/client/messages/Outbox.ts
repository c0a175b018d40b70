import { isMediaContent, type MessageContent, searchText } from '@/im/contents';
import { encodeForSending, encodeMessagePayload } from '@/im/contents/payload';
import { errorType } from '../connection/logFailure';
import { randomUuid } from '../randomUuid';
import { emptyMessage } from '../store/incoming';
import { type ChannelKey, type MessageRecord, MessageStatus, WAITING } from '../store/records';
import type { StorePort } from '../store/StorePort';
import { FileUploads, UploadFailure } from './FileUploads';
import type { Listeners } from './Listeners';
import type { ManagerContext } from './ManagerContext';
import type { SendResults } from './SendResults';
import { type LogEntry, WriteAheadLog } from './WriteAheadLog';

/** In ms: photos and voices go up in less. A video that takes longer holds up no texts. */
const PATIENCE = 5000;
/** In seconds. Nobody wants an older "on my way" to leave unasked. */
const STALE_AFTER = 24 * 60 * 60;
/** In seconds. The servers let go of files after a week, and whoever gets one has to have some days to open it. */
const UPLOAD_AGAIN_AFTER = 24 * 60 * 60;

/** A stored message that is being sent. */
export interface Sending {
  /** Resolves when its files are uploaded and the connection has it. If that fails, the message is marked as failed. */
  readonly handedOff: Promise<void>;
}

/** A message on its way to the connection. */
interface Delivery {
  readonly message: MessageRecord;
  readonly abortController: AbortController;
}

/** A message among those of its chat that have yet to be handed over. */
interface Turn {
  /** It has left, and all before it. */
  readonly handedOff: Promise<unknown>;
  /** The same, except for files that take long. */
  readonly passable: Promise<unknown>;
}

/** Takes messages from the user to the connection. Each is stored first, so that none is lost on the way. */
export class Outbox {
  private readonly resending = new Map<string, Promise<void>>();
  private readonly log: WriteAheadLog;
  /** The database that has taken over the messages in the log. Until then, new messages are only added to the log. */
  private readyStore?: StorePort;
  /** Until the database has ordered them, messages in the log come last in their chat. */
  private lastLoggedOrderSeq = 2 * WAITING;
  private readonly files: FileUploads;
  private readonly deliveries = new Set<Delivery>();
  /** By channel. */
  private readonly last = new Map<string, Turn>();

  constructor(
    private readonly context: ManagerContext,
    private readonly results: SendResults,
  ) {
    this.files = new FileUploads(context);
    this.log = new WriteAheadLog(context.ports.preferences);
  }

  /**
   * Resolves when the message is stored: in the database or, until that has opened, in the log. The outbox then delivers
   * it, even if the app is closed in between.
   */
  async send(content: MessageContent, channel: ChannelKey, wasDraft?: boolean): Promise<Sending> {
    const { database, events, options } = this.context;
    const { uid } = options();
    if (uid === '') throw new Error('IM account is not ready');
    const message = this.newMessage(content, channel, uid);
    const entry: LogEntry = [message, wasDraft];
    this.log.add(entry);
    const store = database.currentDb;
    if (!store || store !== this.readyStore) {
      // Two apart, since a multiple of 1000 is the place of a message with a number.
      this.lastLoggedOrderSeq += 2;
      events.messageStored.notify({ ...message, orderSeq: this.lastLoggedOrderSeq + 1 });
      return { handedOff: Promise.resolve() };
    }
    try {
      const stored = await this.store(entry, store, events.messageStored);
      const handedOff = this.deliver(stored, store);
      handedOff.catch(this.logFailure);
      return { handedOff };
    } finally {
      this.log.remove(({ clientMsgNo }) => clientMsgNo === message.clientMsgNo, uid);
    }
  }

  /** Delivers what was sent before the database opened, and what earlier runs of the app have left unsent. */
  async resume(): Promise<void> {
    const store = this.context.database.currentDb;
    if (!store) return;
    while (this.log.entriesOf(this.context.options().uid).length > 0) await this.storeLogged();
    // No pause between these two: a message that is sent in between would be delivered twice.
    this.readyStore = store;
    const waiting = await store.call('failWaiting', this.now() - STALE_AFTER);
    for (const message of waiting) this.deliver(message, store).catch(this.logFailure);
  }

  /** Moves all messages from the log to the database. */
  async storeLogged(): Promise<void> {
    const { database, events, options } = this.context;
    const { uid } = options();
    const store = database.currentDb;
    if (!store) return;
    for (const entry of this.log.entriesOf(uid)) {
      const [{ clientMsgNo }] = entry;
      // The database refuses a message that it has stored before the app was killed.
      await this.store(entry, store, events.messageRefreshed).catch(this.logFailure);
      database.assertCurrent(store, 'message preparation');
      this.log.remove((message) => message.clientMsgNo === clientMsgNo, uid);
    }
  }

  /** Stops the delivery of messages, wherever on their way they are. */
  cancel(isUnwanted: (message: MessageRecord) => boolean): void {
    this.log.remove(isUnwanted, this.context.options().uid);
    for (const { message, abortController } of this.deliveries)
      if (isUnwanted(message)) abortController.abort();
    this.context.connection().cancelSends(isUnwanted);
  }

  private async store(
    [message, wasDraft]: LogEntry,
    store: StorePort,
    listeners: Listeners<[MessageRecord]>,
  ): Promise<MessageRecord> {
    const { database, events } = this.context;
    const { place, conversation } = await store.call('storeOutgoing', message, wasDraft);
    database.assertCurrent(store, 'message preparation');
    const stored = { ...message, ...place };
    listeners.notify(stored);
    if (conversation) events.refreshConversations([conversation]);
    return stored;
  }

  /** Sends a message once more that failed. A second call while the first runs is the same resending. */
  resend(message: MessageRecord): Promise<void> {
    const running = this.resending.get(message.clientMsgNo);
    if (running) return running;
    const resending = this.startResend(message).finally(() => this.resending.delete(message.clientMsgNo));
    this.resending.set(message.clientMsgNo, resending);
    return resending;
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
    if (conversation) events.refreshConversations([conversation]);
    const isOld = this.now() - timestamp > UPLOAD_AGAIN_AFTER;
    await this.deliver(isOld ? await this.forgetUpload(message, store) : message, store);
  }

  private async forgetUpload(message: MessageRecord, store: StorePort): Promise<MessageRecord> {
    const { body, clientMsgNo } = message;
    if (!isMediaContent(body) || body.url === '') return message;
    return (await store.call('updateContent', clientMsgNo, { ...body, url: '' })) ?? message;
  }

  /**
   * Files go up side by side, but a chat's messages leave in the order in which they were written. Only texts pass a
   * file that takes long: people talk on while a video is on its way.
   */
  private deliver(message: MessageRecord, store: StorePort): Promise<void> {
    const key = `${message.channelId}:${message.channelType}`;
    const before = this.last.get(key);
    const isFile = isMediaContent(message.body);
    const delivery = this.handOver(message, store, isFile ? before?.handedOff : before?.passable);
    const settled = delivery.catch(() => {});
    const isPassable = isFile ? Promise.race([settled, this.patience(store)]) : settled;
    const turn = {
      handedOff: Promise.all([before?.handedOff, settled]),
      passable: Promise.all([before?.passable, isPassable]),
    };
    this.last.set(key, turn);
    void turn.handedOff.then(() => this.last.get(key) === turn && this.last.delete(key));
    return delivery;
  }

  private async patience(store: StorePort): Promise<void> {
    await this.files.untilConnected(store).catch(() => {});
    await new Promise<void>((resolve) => this.context.ports.clock.setTimeout(resolve, PATIENCE));
  }

  /** Whatever goes wrong from here on, the user finds the message marked as failed. */
  private async handOver(message: MessageRecord, store: StorePort, turn?: Promise<unknown>): Promise<void> {
    const abortController = new AbortController();
    const delivery = { message, abortController };
    const { signal } = abortController;
    this.deliveries.add(delivery);
    try {
      const uploaded = await this.files.upload(message, store, signal);
      await turn;
      signal.throwIfAborted();
      this.context.database.assertCurrent(store, 'message preparation');
      // The stored payload keeps the paths of this phone's files; the one that travels doesn't.
      this.context.connection().enqueueSend({ ...uploaded, content: encodeForSending(uploaded.body) });
    } catch (error) {
      if (signal.aborted) return;
      const status = error instanceof UploadFailure ? error.status : MessageStatus.failed;
      await this.results.onSendResult({ ...message, status });
      throw error;
    } finally {
      this.deliveries.delete(delivery);
    }
  }

  /** In seconds. */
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
      // The last digit tells other clients of the protocol that a phone made the number.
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
