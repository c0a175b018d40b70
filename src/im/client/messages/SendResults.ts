import { type MessageRecord, MessageStatus } from '../store/records';
import type { StorePort } from '../store/StorePort';
import { wait } from '../wait';
import { MessageFlag } from '../wire/packets';
import type { ManagerContext } from './ManagerContext';

/** A message with its new status, and the database in which this status must still be saved. */
interface UnsavedResult {
  store: StorePort;
  message: MessageRecord;
}

/** The delay before each attempt to save a result. */
const RETRY_DELAYS_MS = [0, 200, 1000];

/** Saves whether messages were sent or have failed. If saving fails, tries again after the next reconnect. */
export class SendResults {
  private readonly unsaved = new Map<string, UnsavedResult>();

  constructor(private readonly context: ManagerContext) {}

  async onSendResult(message: MessageRecord): Promise<void> {
    const { database, events, options } = this.context;
    const store = database.currentDb;
    if (!store || message.fromUid !== options().uid) return;
    if (message.flags & MessageFlag.noPersist) return events.messageRefreshed.notify(message);
    const result = { store, message };
    this.unsaved.set(message.clientMsgNo, result);
    await this.save(result);
  }

  async flushResultUpdates(): Promise<void> {
    await Promise.all([...this.unsaved.values()].map((result) => this.save(result)));
  }

  /** Whether the server has accepted the message, although the database still shows it as unsent. */
  isSent(clientMsgNo: string): boolean {
    return this.unsaved.get(clientMsgNo)?.message.status === MessageStatus.sent;
  }

  /** Discards the old result of a message that is being sent again. */
  forget(clientMsgNo: string): void {
    this.unsaved.delete(clientMsgNo);
  }

  private async save(result: UnsavedResult): Promise<void> {
    const { ports, events } = this.context;
    const { clientMsgNo } = result.message;
    for (const [index, delay] of RETRY_DELAYS_MS.entries()) {
      if (delay > 0) await wait(ports.clock, delay);
      if (!this.isCurrent(result)) return;
      try {
        const saved = await result.store.call('saveSendResult', result.message);
        if (!this.isCurrent(result)) return;
        this.unsaved.delete(clientMsgNo);
        if (saved?.message.status === MessageStatus.sent) events.notifyAccepted(saved.message);
        else if (saved) events.messageRefreshed.notify(saved.message);
        events.refreshConversation(saved?.conversation);
        return;
      } catch (error) {
        const attempt = `${index + 1}/${RETRY_DELAYS_MS.length}`;
        ports.log.error(`Outgoing result persistence ${clientMsgNo} attempt ${attempt} failed: ${error}`);
      }
    }
    // The chat shows the result even if it couldn't be saved.
    events.messageRefreshed.notify(result.message);
  }

  private isCurrent(result: UnsavedResult): boolean {
    const isLatest = this.unsaved.get(result.message.clientMsgNo) === result;
    const isStoreOpen = this.context.database.currentDb === result.store;
    if (isLatest && !isStoreOpen) this.unsaved.delete(result.message.clientMsgNo);
    return isLatest && isStoreOpen;
  }
}
