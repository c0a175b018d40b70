import type { ImPorts, Timer } from '../ports';
import type { MessageRecord } from '../store/records';
import { MessageFlag, PacketType, type SendackPacket, type SendPacket } from '../wire/packets';
import { ActiveTime } from './ActiveTime';
import type { ConnectionAttempt } from './ConnectionAttempt';
import type { ConnectionHooks } from './ConnectionHooks';
import { logFailure } from './logFailure';

/** A message fails if it was written to this many connections without being acknowledged. */
const MAX_WRITES = 3;
/**
 * The maximum number of messages that wait for an ack at the same time. Each of them loses one of its
 * `MAX_WRITES` attempts if the connection breaks.
 */
const MAX_IN_FLIGHT = 50;
/**
 * A message fails if it isn't acknowledged within this time. Time in the background or offline doesn't count.
 */
const MAX_AGE_MS = 60_000;
/** If a written message isn't acknowledged within this time, the connection counts as broken. */
const ACK_TIMEOUT_MS = 10_000;
const TICK_MS = 250;

const MAX_SEQ = 0xffff_ffff;
/**
 * Messages that aren't stored have no row id. They get a client sequence number between this number and
 * `MAX_SEQ`, because row ids never get that high.
 */
const MIN_TEMPORARY_SEQ = 0x8000_0000;

/** `addedAt` and `writtenAt` are in `ActiveTime`. */
interface PendingSend {
  readonly packet: SendPacket;
  readonly message: MessageRecord;
  readonly uid: string;
  readonly addedAt: number;
  writesLeft: number;
  /** When the message was written to the current connection. Undefined if it still has to be written. */
  writtenAt?: number;
}

const isInFlight = ({ writtenAt }: PendingSend) => writtenAt !== undefined;

/**
 * Sends messages to the server, and writes them again after a reconnect if they weren't acknowledged. A
 * message fails after three writes or after a minute. Time in the background or offline doesn't count.
 */
export class SendQueue {
  private readonly pending = new Map<number, PendingSend>();
  private nextTemporarySeq = MAX_SEQ;
  private flushingAttempt?: ConnectionAttempt;
  private ticker?: Timer;
  private readonly activeTime: ActiveTime;

  constructor(
    private readonly ports: ImPorts,
    private readonly hooks: ConnectionHooks,
    private readonly onAckTimeout: () => void,
  ) {
    this.activeTime = new ActiveTime(ports.clock);
  }

  add(message: MessageRecord, uid: string): void {
    this.removeOtherAccounts(uid);
    if (this.has(message)) return;
    const hasRow = !(message.flags & MessageFlag.noPersist);
    const clientSeq = hasRow ? message.clientSeq : this.takeTemporarySeq();
    if (clientSeq < 1 || clientSeq > MAX_SEQ) {
      this.reportFailure(message, 'Invalid client sequence failure update failed: ');
      return;
    }
    if (this.pending.has(clientSeq)) throw new Error('Duplicate pending client sequence');
    const packet = toPacket(message, clientSeq);
    const send = { packet, message, uid, addedAt: this.activeTime.now(), writesLeft: MAX_WRITES };
    this.pending.set(clientSeq, send);
    this.ticker ??= this.ports.clock.setInterval(() => this.tick(), TICK_MS);
    const isSignedIn = uid !== '';
    if (!isSignedIn) this.fail(send);
  }

  /** Writes all pending messages, without waiting for each ack. */
  async flush(attempt: ConnectionAttempt): Promise<void> {
    if (this.flushingAttempt === attempt) return; // The running flush also writes new messages.
    this.flushingAttempt = attempt;
    this.failExhausted();
    for (let send = this.nextToWrite(attempt); send; send = this.nextToWrite(attempt)) {
      const next = send;
      await attempt.write(() => this.encode(next, attempt));
    }
    if (this.flushingAttempt === attempt) this.flushingAttempt = undefined;
  }

  onSendack(packet: SendackPacket): void {
    const send = this.pending.get(packet.clientSeq);
    if (!send || !isInFlight(send)) return;
    this.remove(send);
    void logFailure(this.ports.log, 'ACK persistence failed: ', () =>
      this.hooks.onSendack(packet, send.message),
    );
  }

  /** Messages time out only while the app is active: in the foreground and online. */
  setActive(isActive: boolean): void {
    this.activeTime.setRunning(isActive);
  }

  /** Call this after the connection was closed. Unacknowledged messages then wait for the next connection. */
  onDisconnected(): void {
    for (const send of this.pending.values()) send.writtenAt = undefined;
  }

  /** Marks messages as failed if they were written three times without an ack. */
  failExhausted(): void {
    for (const send of [...this.pending.values()]) {
      if (!isInFlight(send) && send.writesLeft === 0) this.fail(send);
    }
  }

  /**
   * Stops sending the messages for which `shouldCancel` returns true. Messages that were already written
   * still wait for their ack, but are never written again.
   */
  cancel(shouldCancel: (message: MessageRecord) => boolean): void {
    for (const send of [...this.pending.values()]) {
      if (!shouldCancel(send.message)) continue;
      if (isInFlight(send)) send.writesLeft = 0;
      else this.remove(send);
    }
  }

  failAll(): void {
    for (const send of [...this.pending.values()]) this.fail(send);
  }

  /** Removes the messages of other accounts from the queue. They stay in the databases of those accounts. */
  removeOtherAccounts(uid: string): void {
    for (const send of [...this.pending.values()]) {
      if (send.uid !== uid) this.remove(send);
    }
  }

  private nextToWrite(attempt: ConnectionAttempt): PendingSend | undefined {
    if (!attempt.isReady()) return undefined;
    let inFlightCount = 0;
    for (const send of this.pending.values()) {
      if (!isInFlight(send)) return send;
      if (++inFlightCount === MAX_IN_FLIGHT) return undefined;
    }
    return undefined;
  }

  private encode(send: PendingSend, attempt: ConnectionAttempt): Uint8Array | undefined {
    if (!this.isPending(send)) return undefined;
    try {
      const frame = attempt.encodeMessage(send.packet);
      send.writesLeft--;
      send.writtenAt = this.activeTime.now();
      return frame;
    } catch {
      this.fail(send);
      return undefined;
    }
  }

  private tick(): void {
    const now = this.activeTime.now();
    const sends = [...this.pending.values()];
    for (const send of sends) {
      if (now - send.addedAt >= MAX_AGE_MS) this.fail(send);
    }
    const isAckMissing = sends.some(
      ({ writtenAt }) => writtenAt !== undefined && now - writtenAt >= ACK_TIMEOUT_MS,
    );
    if (isAckMissing) this.onAckTimeout();
  }

  private has(message: MessageRecord): boolean {
    return [...this.pending.values()].some((send) => send.packet.clientMsgNo === message.clientMsgNo);
  }

  private takeTemporarySeq(): number {
    let seq = this.nextTemporarySeq;
    while (this.pending.has(seq)) seq = seq > MIN_TEMPORARY_SEQ ? seq - 1 : MAX_SEQ;
    this.nextTemporarySeq = seq - 1;
    return seq;
  }

  private isPending(send: PendingSend): boolean {
    return this.pending.get(send.packet.clientSeq) === send;
  }

  private fail(send: PendingSend): void {
    if (!this.isPending(send)) return;
    this.remove(send);
    this.reportFailure(send.message, 'Send failure persistence failed: ');
  }

  private remove(send: PendingSend): void {
    send.writtenAt = undefined;
    this.pending.delete(send.packet.clientSeq);
    if (this.pending.size > 0) return;
    this.ports.clock.clearInterval(this.ticker);
    this.ticker = undefined;
  }

  private reportFailure(message: MessageRecord, text: string): void {
    void logFailure(this.ports.log, text, () => this.hooks.onSendFailed(message));
  }
}

function toPacket(message: MessageRecord, clientSeq: number): SendPacket {
  return {
    type: PacketType.send,
    flags: message.flags,
    setting: message.setting,
    clientSeq,
    clientMsgNo: message.clientMsgNo,
    channelId: message.channelId,
    channelType: message.channelType,
    expire: message.expireTime,
    msgKey: '',
    topic: message.topicId,
    payload: message.content,
  };
}
