import { type MessageRecord, MessageStatus } from '../store/records';
import type { StorePort } from '../store/StorePort';
import { MessageFlag } from '../wire/packets';
import type { ManagerContext } from './ManagerContext';

/** How a message ended: the message as it is now, and the store that has yet to learn of it. */
interface Result {
  store: StorePort;
  message: MessageRecord;
}

/** Before each try, in milliseconds. */
const DELAYS = [0, 200, 1000];

/** Writes down how sending ended. What can't be written is kept and tried again after the next connect. */
export class SendResults {
  private readonly unsaved = new Map<string, Result>();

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

  /** Whether the server has the message, though the database may not know it yet. */
  isSent(clientMsgNo: string): boolean {
    return this.unsaved.get(clientMsgNo)?.message.status === MessageStatus.sent;
  }

  /** The message is being sent again: how it ended before counts no more. */
  forget(clientMsgNo: string): void {
    this.unsaved.delete(clientMsgNo);
  }

  private async save(result: Result): Promise<void> {
    const { ports, events } = this.context;
    const { clientMsgNo } = result.message;
    for (const [index, delay] of DELAYS.entries()) {
      if (delay > 0) await new Promise<void>((resolve) => ports.clock.setTimeout(resolve, delay));
      if (!this.isWanted(result)) return;
      try {
        const saved = await result.store.call('saveSendResult', result.message);
        if (!this.isWanted(result)) return;
        this.unsaved.delete(clientMsgNo);
        if (saved?.message.status === MessageStatus.sent) events.notifyAccepted(saved.message);
        else if (saved) events.messageRefreshed.notify(saved.message);
        if (saved?.conversation) events.refreshConversations([saved.conversation]);
        return;
      } catch (error) {
        const attempt = `${index + 1}/${DELAYS.length}`;
        ports.log.error(`Outgoing result persistence ${clientMsgNo} attempt ${attempt} failed: ${error}`);
      }
    }
    // The user must know, even if the database can't.
    events.messageRefreshed.notify(result.message);
  }

  private isWanted(result: Result): boolean {
    const isLatest = this.unsaved.get(result.message.clientMsgNo) === result;
    const isCurrent = this.context.database.currentDb === result.store;
    if (isLatest && !isCurrent) this.unsaved.delete(result.message.clientMsgNo);
    return isLatest && isCurrent;
  }
}
