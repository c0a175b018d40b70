import type { Log } from '../ports';
import type { RecvPacket } from '../wire/packets';
import type { ConnectionAttempt } from './ConnectionAttempt';
import type { ConnectionHooks } from './hooks';
import { errorType } from './logFailure';

interface Batch {
  attempt: ConnectionAttempt;
  packets: RecvPacket[];
}

/**
 * Hands received messages over for storing, one batch at a time, and acknowledges them afterwards: a message that
 * was never stored stays with the server. What arrives while a batch is being stored makes up the next one, so
 * that the batches grow with the load.
 */
export class ReceiveQueue {
  private readonly waiting: Batch[] = [];
  private storing = false;

  constructor(
    private readonly hooks: ConnectionHooks,
    private readonly log: Log,
  ) {}

  add(attempt: ConnectionAttempt, packets: RecvPacket[]): void {
    const last = this.waiting.at(-1);
    if (last?.attempt === attempt) for (const packet of packets) last.packets.push(packet);
    else this.waiting.push({ attempt, packets });
    if (!this.storing) void this.storeWaiting();
  }

  private async storeWaiting(): Promise<void> {
    this.storing = true;
    for (let batch = this.waiting.shift(); batch; batch = this.waiting.shift()) await this.store(batch);
    this.storing = false;
  }

  private async store({ attempt, packets }: Batch): Promise<void> {
    if (!attempt.isCurrent()) return;
    try {
      await this.hooks.onRecv(packets);
      attempt.acknowledge(packets);
    } catch (error) {
      // One message may have spoiled the batch for the others.
      if (packets.length > 1) for (const packet of packets) await this.store({ attempt, packets: [packet] });
      else if (attempt.isCurrent()) this.log.error(`Received message save failed: ${errorType(error)}`);
    }
  }
}
