import type { ImPorts, Timer } from '../ports';
import type { MessageRecord } from '../store/records';
import { MessageFlag, PacketType, type SendackPacket, type SendPacket } from '../wire/packets';
import type { ConnectionAttempt } from './ConnectionAttempt';
import type { ConnectionHooks } from './hooks';
import { logFailure } from './logFailure';

const MAX_WRITES = 3;
/** So many messages are unanswered at a time. A break costs these a write, not everything that waits. */
const MAX_IN_FLIGHT = 50;
/** How long a message may wait, and how long for the answer to one write. Only online time counts. */
const MAX_AGE = 60_000;
const ACK_TIMEOUT = 10_000;
const TICK = 250;
/** More doesn't pass between two ticks, unless the phone has slept or somebody has set its clock. */
const MAX_STEP = 5_000;

const LAST_SEQ = 0xffff_ffff;
/** Messages without a row are numbered from the top down to here, out of the way of row ids. */
const LOWEST_FREE_SEQ = 0x8000_0000;

interface PendingSend {
  readonly packet: SendPacket;
  readonly message: MessageRecord;
  readonly uid: string;
  writes: number;
  /** Written on the present connection and not answered yet. */
  inFlight: boolean;
  age: number;
  unansweredFor: number;
}

/**
 * The messages on their way to the server. Each is written on one connection after another until it is answered,
 * three times at most, and given up after a minute in which the app was in front and had a network.
 */
export class SendQueue {
  private readonly pending = new Map<number, PendingSend>();
  private nextFreeSeq = LAST_SEQ;
  private flushing?: ConnectionAttempt;
  private ticker?: Timer;
  private isCounting = true;
  private countedUntil = 0;

  constructor(
    private readonly ports: ImPorts,
    private readonly hooks: ConnectionHooks,
    private readonly onUnanswered: () => void,
  ) {}

  add(message: MessageRecord, uid: string): void {
    this.countTime();
    this.keepOnly(uid);
    if (this.holds(message)) return;
    const hasRow = !(message.flags & MessageFlag.noPersist);
    const clientSeq = hasRow ? message.clientSeq : this.freeSeq();
    if (clientSeq < 1 || clientSeq > LAST_SEQ) {
      this.reportFailure(message, 'Invalid client sequence failure update failed: ');
      return;
    }
    if (this.pending.has(clientSeq)) throw new Error('Duplicate pending client sequence');
    const packet = packetOf(message, clientSeq);
    const send = { packet, message, uid, writes: 0, inFlight: false, age: 0, unansweredFor: 0 };
    this.pending.set(clientSeq, send);
    this.ticker ??= this.ports.clock.setInterval(() => this.tick(), TICK);
    if (!uid) this.fail(send);
  }

  /** Writes what waits, one after another, without waiting for each answer. */
  async flush(attempt: ConnectionAttempt): Promise<void> {
    if (this.flushing === attempt) return; // the running flush takes new messages along
    this.flushing = attempt;
    this.failExhausted();
    for (let send = this.nextFor(attempt); send; send = this.nextFor(attempt)) {
      const next = send;
      await attempt.write(() => this.frameOf(next, attempt));
    }
    if (this.flushing === attempt) this.flushing = undefined;
  }

  onSendack(packet: SendackPacket): void {
    const send = this.pending.get(packet.clientSeq);
    if (!send?.inFlight) return; // an answer to a write that was given up
    this.remove(send);
    void logFailure(this.ports.log, 'ACK persistence failed: ', () =>
      this.hooks.onSendack(packet, send.message),
    );
  }

  /** Time counts only while the app is in front and has a network. */
  setCounting(isCounting: boolean): void {
    this.countTime();
    this.isCounting = isCounting;
  }

  /** The connection is gone: everything unanswered waits for the next one. */
  release(): void {
    for (const send of this.pending.values()) send.inFlight = false;
  }

  failExhausted(): void {
    for (const send of [...this.pending.values()]) {
      if (!send.inFlight && send.writes >= MAX_WRITES) this.fail(send);
    }
  }

  /** What was written on this connection may be there already: the answer tells, but it isn't written again. */
  cancel(isUnwanted: (message: MessageRecord) => boolean): void {
    for (const send of [...this.pending.values()].filter(({ message }) => isUnwanted(message))) {
      if (send.inFlight) send.writes = MAX_WRITES;
      else this.remove(send);
    }
  }

  failAll(): void {
    for (const send of [...this.pending.values()]) this.fail(send);
  }

  /** Forgets what another account left behind; that account's database marks it failed. */
  keepOnly(uid: string): void {
    for (const send of [...this.pending.values()]) if (send.uid !== uid) this.remove(send);
  }

  private nextFor(attempt: ConnectionAttempt): PendingSend | undefined {
    if (!attempt.isReady()) return undefined;
    let inFlight = 0;
    for (const send of this.pending.values()) {
      if (!send.inFlight) return send;
      if (++inFlight === MAX_IN_FLIGHT) return undefined;
    }
    return undefined;
  }

  private frameOf(send: PendingSend, attempt: ConnectionAttempt): Uint8Array | undefined {
    if (!this.isPending(send)) return undefined;
    try {
      const frame = attempt.seal(send.packet);
      send.writes++;
      send.inFlight = true;
      send.unansweredFor = 0;
      return frame;
    } catch {
      this.fail(send);
      return undefined;
    }
  }

  private tick(): void {
    this.countTime();
    const sends = [...this.pending.values()];
    for (const send of sends) if (send.age >= MAX_AGE) this.fail(send);
    if (sends.some((send) => send.inFlight && send.unansweredFor >= ACK_TIMEOUT)) this.onUnanswered();
  }

  private countTime(): void {
    const now = this.ports.clock.now();
    const passed = this.isCounting ? Math.min(Math.max(0, now - this.countedUntil), MAX_STEP) : 0;
    this.countedUntil = now;
    for (const send of this.pending.values()) {
      send.age += passed;
      send.unansweredFor += passed;
    }
  }

  private holds(message: MessageRecord): boolean {
    for (const send of this.pending.values())
      if (send.packet.clientMsgNo === message.clientMsgNo) return true;
    return false;
  }

  private freeSeq(): number {
    let seq = this.nextFreeSeq;
    while (this.pending.has(seq)) seq = seq > LOWEST_FREE_SEQ ? seq - 1 : LAST_SEQ;
    this.nextFreeSeq = seq - 1;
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
    send.inFlight = false;
    this.pending.delete(send.packet.clientSeq);
    if (this.pending.size > 0) return;
    this.ports.clock.clearInterval(this.ticker);
    this.ticker = undefined;
  }

  private reportFailure(message: MessageRecord, text: string): void {
    void logFailure(this.ports.log, text, () => this.hooks.onSendFailed(message));
  }
}

function packetOf(message: MessageRecord, clientSeq: number): SendPacket {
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
