import { MessageFlag, type RecvPacket } from '@/im/client/wire/packets';
import type { Connection } from './connection';

/** A device that is back this soon gets again what it hasn't acknowledged; later, its sync brings it. */
const SHORT_ABSENCE = 60_000;
/**
 * So many messages are on their way at a time; the next ones follow the acknowledgements. On a network that
 * breaks again and again, a device thus gets on by these steps instead of seeing the same beginning each time.
 */
const WINDOW = 100;
/** How much may wait for a device, connected or not: less than a connection takes at once. Beyond it, the sync helps. */
const MOST_WAITING = 4 * 1024 * 1024;
/** What a packet takes beside its content, roughly. */
const PACKET_SIZE = 200;

/** Reason code of DISCONNECT. Clients show their own words for it. */
export const LOGGED_IN_ELSEWHERE = 3;

/** One installation of the app, with an account logged in. */
export class Device {
  private connection?: Connection;
  private queue: RecvPacket[] = [];
  /** Sent but not acknowledged: a connection may be dead long before anybody notices. */
  private readonly underway = new Map<string, RecvPacket>();
  private waitingSize = 0;
  private forgetting?: NodeJS.Timeout;

  constructor(
    readonly id: string,
    /** Kind of device: a person uses one of each kind at a time. */
    readonly kind: number,
    private readonly forget: () => void,
  ) {}

  attach(connection: Connection): void {
    clearTimeout(this.forgetting);
    // Most likely dead; but if it is another window, the two would drive each other out for ever.
    this.connection?.sendOff(LOGGED_IN_ELSEWHERE);
    this.connection = connection;
    this.queue.unshift(...this.underway.values());
    this.underway.clear();
    this.work();
  }

  detach(connection: Connection): void {
    if (this.connection !== connection) return;
    this.connection = undefined;
    this.forgetting = setTimeout(this.forget, SHORT_ABSENCE).unref();
  }

  deliver(packet: RecvPacket): void {
    if (!this.connection && !needsAnswer(packet)) return;
    this.queue.push(packet);
    this.waitingSize += sizeOf(packet);
    this.work();
    if (this.waitingSize > MOST_WAITING) this.leave();
  }

  acknowledge(messageId: string): void {
    const packet = this.underway.get(messageId);
    if (!packet) return;
    this.underway.delete(messageId);
    this.waitingSize -= sizeOf(packet);
    this.work();
  }

  /** The message was recalled: a device that hasn't seen it yet never gets its text. */
  withdraw(messageId: string): void {
    const waiting = this.queue.find((packet) => packet.messageId === messageId);
    this.queue = this.queue.filter((packet) => packet !== waiting);
    if (waiting) this.waitingSize -= sizeOf(waiting);
    this.acknowledge(messageId);
  }

  /** Ends the connection, if there is one, and keeps nothing for a return. */
  leave(): void {
    clearTimeout(this.forgetting);
    const { connection } = this;
    this.connection = undefined;
    this.forget();
    connection?.close();
  }

  /** The account is used on another device of this kind. */
  yieldToAnother(): void {
    this.connection?.sendOff(LOGGED_IN_ELSEWHERE);
    this.leave();
  }

  private work(): void {
    while (this.connection && this.queue.length > 0 && this.underway.size < WINDOW) {
      const packet = this.queue.shift()!;
      if (needsAnswer(packet)) this.underway.set(packet.messageId, packet);
      else this.waitingSize -= sizeOf(packet);
      this.connection.write(packet);
    }
  }
}

const needsAnswer = (packet: RecvPacket) => !(packet.flags & MessageFlag.noPersist);
/** In bytes on their way, where the content travels as Base64. */
const sizeOf = (packet: RecvPacket) => PACKET_SIZE + (Buffer.byteLength(packet.payload) * 4) / 3;

/** Everybody's devices that are connected or only just away. */
export class Devices {
  private readonly byPerson = new Map<string, Map<string, Device>>();

  of(uid: string): Device[] {
    return [...(this.byPerson.get(uid)?.values() ?? [])];
  }

  /** The device with this id, known or new. */
  enter(uid: string, id: string, kind: number): Device {
    const devices = this.byPerson.get(uid) ?? new Map<string, Device>();
    this.byPerson.set(uid, devices);
    const device = devices.get(id) ?? new Device(id, kind, () => devices.delete(id));
    devices.set(id, device);
    return device;
  }
}
