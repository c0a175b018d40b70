import { hasAllCovers, isMediaContent } from '@/im/contents';
import { withTimeout } from '../connection/withTimeout';
import { hasNetwork } from '../ports';
import type { MessageRecord } from '../store/records';
import type { StorePort } from '../store/StorePort';
import { wait } from '../wait';
import type { UploadResult } from './ImApi';
import type { ManagerContext } from './ManagerContext';

const UPLOAD_TIMEOUT_MS = 300_000;
/** A change of network interrupts uploads, but a retry usually succeeds immediately. */
const MAX_ATTEMPTS = 3;
const RETRY_DELAY_MS = 2000;
const POLL_INTERVAL_MS = 500;

/** Uploads the files of messages, and repeats uploads that fail because the connection was lost. */
export class FileUploads {
  constructor(private readonly context: ManagerContext) {}

  /** Uploads a message's files. Returns the message with the URLs of these files. */
  async upload(message: MessageRecord, store: StorePort, signal: AbortSignal): Promise<MessageRecord> {
    const { body } = message;
    if (!isMediaContent(body) || hasAllCovers(body)) return message;
    const result = await this.uploadWhenConnected(message, store, signal);
    if ('failedWith' in result) throw new UploadFailure(result.failedWith);
    this.context.database.assertCurrent(store, 'message preparation');
    const { reply, entities, mention } = body;
    const uploaded = { reply, entities, mention, ...result.content };
    const saved = await store.call('updateContent', message.clientMsgNo, uploaded);
    if (!saved) throw new Error('Uploaded payload was not persisted');
    return saved;
  }

  /**
   * Uploads the files once the phone is connected. Starts the upload again if the connection is lost, or if
   * the upload has timed out because the phone was asleep.
   */
  private async uploadWhenConnected(
    message: MessageRecord,
    store: StorePort,
    signal: AbortSignal,
  ): Promise<UploadResult> {
    for (;;) {
      await this.untilConnected(store, signal);
      const startedAt = this.context.ports.clock.now();
      try {
        return await this.uploadWithTimeout(message, signal);
      } catch (error) {
        const hasSlept = this.context.ports.clock.now() - startedAt > UPLOAD_TIMEOUT_MS + RETRY_DELAY_MS;
        if (signal.aborted || (!hasSlept && (await this.isConnected()))) throw error;
      }
    }
  }

  async untilConnected(store: StorePort, signal?: AbortSignal): Promise<void> {
    while (!(await this.isConnected())) {
      await wait(this.context.ports.clock, POLL_INTERVAL_MS);
      this.context.database.assertCurrent(store, 'message preparation');
      signal?.throwIfAborted();
    }
  }

  /**
   * Whether the phone is connected. Also checks the network, because the client notices a lost connection
   * only after some seconds.
   */
  private async isConnected(): Promise<boolean> {
    if (!this.context.connection().isSessionReady()) return false;
    return hasNetwork(await this.context.ports.networkKinds());
  }

  private async uploadWithTimeout(message: MessageRecord, signal: AbortSignal): Promise<UploadResult> {
    const { clock } = this.context.ports;
    const timeout = new AbortController();
    const uploading = this.uploadWithRetries(message, AbortSignal.any([signal, timeout.signal]));
    try {
      return await withTimeout(clock, UPLOAD_TIMEOUT_MS, uploading, 'Attachment upload timed out');
    } finally {
      // If the upload has timed out, cancel it before the next attempt starts.
      timeout.abort();
    }
  }

  private async uploadWithRetries(message: MessageRecord, signal: AbortSignal): Promise<UploadResult> {
    for (let attempt = 1; ; attempt++) {
      signal.throwIfAborted();
      try {
        return await this.context.api.uploadAttachment(message, signal);
      } catch (error) {
        if (signal.aborted || attempt === MAX_ATTEMPTS) throw error;
        await wait(this.context.ports.clock, RETRY_DELAY_MS);
      }
    }
  }
}

export class UploadFailure extends Error {
  constructor(readonly status: number) {
    super(`Attachment upload failed (${status})`);
  }
}
