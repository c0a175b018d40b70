import type { ImPorts, Timer } from '../ports';
import type { MessageRecord } from '../store/records';
import { MessageFlag, PacketType, type SendackPacket, type SendPacket } from '../wire/packets';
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
/**
 * If more time than this has passed since the last tick, the phone was asleep, or its clock was changed. The
 * excess isn't added to the age of the messages.
 */
const MAX_TICK_MS = 5_000;

const MAX_SEQ = 0xffff_ffff;
/**
 * Messages that aren't stored have no row id. They get a client sequence number between this number and
 * `MAX_SEQ`, because row ids never get that high.
 */
const MIN_TEMPORARY_SEQ = 0x8000_0000;

interface PendingSend {
  readonly packet: SendPacket;
  readonly message: MessageRecord;
  readonly uid: string;
  writesLeft: number;
  /** True if the message was written to the current connection, but the server hasn't acknowledged it yet. */
  isInFlight: boolean;
  ageMs: number;
  unansweredMs: number;
}

/**
 * Sends messages to the server, and writes them again after a reconnect if they weren't acknowledged. A
 * message fails after three writes or after a minute. Time in the background or offline doesn't count.
 */
export class SendQueue {
  private readonly pending = new Map<number, PendingSend>();
  private nextTemporarySeq = MAX_SEQ;
  private flushingAttempt?: ConnectionAttempt;
  private ticker?: Timer;
  private areTimeoutsRunning = true;
  private lastTickAt = 0;

  constructor(
    private readonly ports: ImPorts,
    private readonly hooks: ConnectionHooks,
    private readonly onAckTimeout: () => void,
  ) {}

  add(message: MessageRecord, uid: string): void {
    this.addElapsedTime();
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
    const send = {
      packet,
      message,
      uid,
      writesLeft: MAX_WRITES,
      isInFlight: false,
      ageMs: 0,
      unansweredMs: 0,
    };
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
    if (!send?.isInFlight) return;
    this.remove(send);
    void logFailure(this.ports.log, 'ACK persistence failed: ', () =>
      this.hooks.onSendack(packet, send.message),
    );
  }

  /**
   * Starts or stops the timeouts of messages, which run only while the app is in the foreground and online.
   */
  setTimeoutsRunning(areRunning: boolean): void {
    this.addElapsedTime();
    this.areTimeoutsRunning = areRunning;
  }

  /** Call this after the connection was closed. Unacknowledged messages then wait for the next connection. */
  onDisconnected(): void {
    for (const send of this.pending.values()) send.isInFlight = false;
  }

  /** Marks messages as failed if they were written three times without an ack. */
  failExhausted(): void {
    for (const send of [...this.pending.values()]) {
      if (!send.isInFlight && send.writesLeft === 0) this.fail(send);
    }
  }

  /**
   * Stops sending the messages for which `shouldCancel` returns true. Messages that were already written
   * still wait for their ack, but are never written again.
   */
  cancel(shouldCancel: (message: MessageRecord) => boolean): void {
    for (const send of [...this.pending.values()]) {
      if (!shouldCancel(send.message)) continue;
      if (send.isInFlight) send.writesLeft = 0;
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
      if (!send.isInFlight) return send;
      if (++inFlightCount === MAX_IN_FLIGHT) return undefined;
    }
    return undefined;
  }

  private encode(send: PendingSend, attempt: ConnectionAttempt): Uint8Array | undefined {
    if (!this.isPending(send)) return undefined;
    try {
      const frame = attempt.encodeMessage(send.packet);
      send.writesLeft--;
      send.isInFlight = true;
      send.unansweredMs = 0;
      return frame;
    } catch {
      this.fail(send);
      return undefined;
    }
  }

  private tick(): void {
    this.addElapsedTime();
    const sends = [...this.pending.values()];
    for (const send of sends) {
      if (send.ageMs >= MAX_AGE_MS) this.fail(send);
    }
    const isAckMissing = sends.some((send) => send.isInFlight && send.unansweredMs >= ACK_TIMEOUT_MS);
    if (isAckMissing) this.onAckTimeout();
  }

  private addElapsedTime(): void {
    const now = this.ports.clock.now();
    const passed = Math.min(Math.max(0, now - this.lastTickAt), MAX_TICK_MS);
    this.lastTickAt = now;
    if (!this.areTimeoutsRunning) return;
    for (const send of this.pending.values()) {
      send.ageMs += passed;
      send.unansweredMs += passed;
    }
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
    send.isInFlight = false;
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
