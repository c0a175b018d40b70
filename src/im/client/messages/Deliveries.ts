import { encodeForSending } from '@/im/contents/payload';
import { type MessageRecord, MessageStatus } from '../store/records';
import type { StorePort } from '../store/StorePort';
import { wait } from '../wait';
import { FileUploads, UploadFailure } from './FileUploads';
import type { ManagerContext } from './ManagerContext';
import { SendOrder, type Turn } from './SendOrder';
import type { SendResults } from './SendResults';

/**
 * How long text messages wait for the upload of an earlier file. This is enough for photos and voice
 * messages.
 */
const MAX_WAIT_FOR_FILE_MS = 5000;

/** A message that hasn't been handed to the connection yet. */
interface Delivery {
  readonly message: MessageRecord;
  readonly abortController: AbortController;
}

/** Uploads the files of stored messages, and hands the messages to the connection in order. */
export class Deliveries {
  private readonly running = new Set<Delivery>();
  private readonly order = new SendOrder();
  private readonly files: FileUploads;

  constructor(
    private readonly context: ManagerContext,
    private readonly results: SendResults,
  ) {
    this.files = new FileUploads(context);
  }

  /**
   * Resolves when the connection has the message, or when the delivery is canceled. If the delivery fails,
   * marks the message as failed, and rejects.
   */
  deliver(message: MessageRecord, store: StorePort): Promise<void> {
    return this.order.add(
      message,
      (turn) => this.handOver(message, store, turn),
      () => this.waitForFile(store),
    );
  }

  cancel(shouldCancel: (message: MessageRecord) => boolean): void {
    for (const { message, abortController } of this.running) {
      if (shouldCancel(message)) abortController.abort();
    }
  }

  private async waitForFile(store: StorePort): Promise<void> {
    await this.files.untilConnected(store).catch(() => {});
    await wait(this.context.ports.clock, MAX_WAIT_FOR_FILE_MS);
  }

  private async handOver(message: MessageRecord, store: StorePort, turn: Turn): Promise<void> {
    const { database, connection } = this.context;
    const abortController = new AbortController();
    const { signal } = abortController;
    const delivery = { message, abortController };
    this.running.add(delivery);
    try {
      await turn.upload;
      const uploaded = await this.files.upload(message, store, signal);
      await turn.handOver;
      signal.throwIfAborted();
      database.assertCurrent(store, 'message preparation');
      // Encode the content again, because the stored payload contains the paths of local files.
      connection().enqueueSend({ ...uploaded, content: encodeForSending(uploaded.body) });
    } catch (error) {
      if (signal.aborted) return;
      const status = error instanceof UploadFailure ? error.status : MessageStatus.failed;
      // If the database was reopened in the meantime, the user may already be sending the message again.
      const isStoreOpen = database.currentDb === store;
      if (isStoreOpen) await this.results.onSendResult({ ...message, status });
      throw error;
    } finally {
      this.running.delete(delivery);
    }
  }
}
