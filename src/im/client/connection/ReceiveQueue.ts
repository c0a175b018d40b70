import type { Log } from '../ports';
import type { RecvPacket } from '../wire/packets';
import type { ConnectionAttempt } from './ConnectionAttempt';
import type { ConnectionHooks } from './ConnectionHooks';
import { errorType } from './logFailure';

interface Batch {
  attempt: ConnectionAttempt;
  packets: RecvPacket[];
}

/**
 * Stores received messages in batches, and then acknowledges them. Messages that arrive while a batch is
 * being stored form the next batch. If a message isn't acknowledged, the server delivers it again.
 */
export class ReceiveQueue {
  private readonly pending: Batch[] = [];
  private isStoring = false;

  constructor(
    private readonly hooks: ConnectionHooks,
    private readonly log: Log,
  ) {}

  add(attempt: ConnectionAttempt, packets: RecvPacket[]): void {
    const last = this.pending.at(-1);
    if (last?.attempt === attempt) {
      for (const packet of packets) last.packets.push(packet);
    } else {
      this.pending.push({ attempt, packets });
    }
    if (!this.isStoring) void this.storeWaiting();
  }

  private async storeWaiting(): Promise<void> {
    this.isStoring = true;
    for (let batch = this.pending.shift(); batch; batch = this.pending.shift()) await this.store(batch);
    this.isStoring = false;
  }

  private async store({ attempt, packets }: Batch): Promise<void> {
    if (!attempt.isCurrent()) return;
    try {
      await this.hooks.onRecv(packets);
      attempt.acknowledge(packets);
    } catch (error) {
      if (packets.length > 1) {
        // A single message can make the whole batch fail, so store the messages one by one.
        for (const packet of packets) await this.store({ attempt, packets: [packet] });
      } else if (attempt.isCurrent()) {
        this.log.error(`Received message save failed: ${errorType(error)}`);
      }
    }
  }
}
