import { hasAllCovers, isMediaContent } from '@/im/contents';
import { withTimeout } from '../connection/withTimeout';
import type { MessageRecord } from '../store/records';
import type { StorePort } from '../store/StorePort';
import type { UploadResult } from './ImApi';
import type { ManagerContext } from './ManagerContext';

const UPLOAD_TIMEOUT = 300_000;
/** A phone that changes from one network to another breaks off what goes up, and can go on at once. */
const UPLOAD_TRIES = 3;
const RETRY_DELAY = 2000;
/** Between two looks whether the phone is connected again. */
const POLL_DELAY = 500;

/** Brings the files of messages to their server, over whatever lines the phone has meanwhile. */
export class FileUploads {
  constructor(private readonly context: ManagerContext) {}

  /** Gives the message as it is stored then, with the addresses of its files. */
  async upload(message: MessageRecord, store: StorePort, signal: AbortSignal): Promise<MessageRecord> {
    const { body } = message;
    if (!isMediaContent(body) || hasAllCovers(body)) return message;
    const result = await this.uploadOnceConnected(message, store, signal);
    if ('failedWith' in result) throw new UploadFailure(result.failedWith);
    this.context.database.assertCurrent(store, 'message preparation');
    const { reply, entities, mention } = body;
    const uploaded = { reply, entities, mention, ...result.content };
    const saved = await store.call('updateContent', message.clientMsgNo, uploaded);
    if (!saved) throw new Error('Uploaded payload was not persisted');
    return saved;
  }

  /**
   * Files wait for the connection as texts do. An upload that breaks together with it begins anew, and so
   * does one that the phone has slept through: its time is over, though none was used.
   */
  private async uploadOnceConnected(
    message: MessageRecord,
    store: StorePort,
    signal: AbortSignal,
  ): Promise<UploadResult> {
    for (;;) {
      await this.untilConnected(store, signal);
      const startedAt = this.context.ports.clock.now();
      try {
        return await this.askForUpload(message, signal);
      } catch (error) {
        const hasSlept = this.context.ports.clock.now() - startedAt > UPLOAD_TIMEOUT + RETRY_DELAY;
        if (signal.aborted || (!hasSlept && (await this.isConnected()))) throw error;
      }
    }
  }

  async untilConnected(store: StorePort, signal?: AbortSignal): Promise<void> {
    while (!(await this.isConnected())) {
      await this.pause(POLL_DELAY);
      this.context.database.assertCurrent(store, 'message preparation');
      signal?.throwIfAborted();
    }
  }

  /** The connection notices late that the network has gone. */
  private async isConnected(): Promise<boolean> {
    if (!this.context.connection().isSessionReady()) return false;
    const kinds = await this.context.ports.networkKinds();
    return kinds.length > 0 && !kinds.includes('none');
  }

  private async askForUpload(message: MessageRecord, signal: AbortSignal): Promise<UploadResult> {
    const { clock } = this.context.ports;
    const end = new AbortController();
    const uploading = this.tryToUpload(message, AbortSignal.any([signal, end.signal]));
    try {
      return await withTimeout(clock, UPLOAD_TIMEOUT, uploading, 'Attachment upload timed out');
    } finally {
      // The next one would send the same file beside it.
      end.abort();
    }
  }

  private async tryToUpload(message: MessageRecord, signal: AbortSignal): Promise<UploadResult> {
    for (let tries = 1; ; tries++) {
      try {
        return await this.context.api.uploadAttachment(message, signal);
      } catch (error) {
        if (signal.aborted || tries === UPLOAD_TRIES) throw error;
        await this.pause(RETRY_DELAY);
      }
    }
  }

  private pause(ms: number): Promise<void> {
    return new Promise((resolve) => this.context.ports.clock.setTimeout(resolve, ms));
  }
}

export class UploadFailure extends Error {
  constructor(readonly status: number) {
    super(`Attachment upload failed (${status})`);
  }
}
