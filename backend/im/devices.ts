import { MessageFlag, type RecvPacket } from '@/im/client/wire/packets';
import { type Connection, MAX_UNSENT_BYTES } from './connection';

/** A device that reconnects within this time gets its unacknowledged messages again. */
const RECONNECT_PERIOD_MS = 60_000;
/**
 * The maximum number of messages that a device hasn't acknowledged yet. All of them are sent again after a
 * reconnect, so a higher limit would slow down devices that often reconnect.
 */
const MAX_UNACKNOWLEDGED = 100;
/**
 * Maximum size of the packets that wait for a device. A new connection must be able to send all of them at
 * once.
 */
export const MAX_WAITING_BYTES = MAX_UNSENT_BYTES / 2;
/** Approximate size of a packet without its content. */
const PACKET_OVERHEAD = 200;

/** A reason code of the DISCONNECT packet. */
export const LOGGED_IN_ELSEWHERE = 3;

/**
 * An installation of the app where a user is logged in.
 * Packets wait here while the device is briefly offline.
 */
export class Device {
  private connection?: Connection;
  /** Packets that haven't been sent yet. */
  private queue: RecvPacket[] = [];
  /** Packets to send again after a reconnect: the device hasn't confirmed yet that it has received them. */
  private readonly unacknowledged = new Map<string, RecvPacket>();
  /** The size of all packets in `queue` and `unacknowledged`. */
  private waitingBytes = 0;
  private removalTimer?: NodeJS.Timeout;

  constructor(
    readonly id: string,
    /** The kind of device. A user can use one device of each kind at a time. */
    readonly kind: number,
    private readonly remove: () => void,
  ) {}

  attach(connection: Connection): void {
    clearTimeout(this.removalTimer);
    // The old connection is dead, or belongs to another window, which must not reconnect automatically.
    this.connection?.disconnect(LOGGED_IN_ELSEWHERE);
    this.connection = connection;
    this.queue.unshift(...this.unacknowledged.values());
    this.unacknowledged.clear();
    this.sendWaiting();
  }

  /** Called when a connection has closed. Ignores a connection that a newer one has already replaced. */
  detach(connection: Connection): void {
    if (this.connection !== connection) return;
    this.connection = undefined;
    this.removalTimer = setTimeout(this.remove, RECONNECT_PERIOD_MS).unref();
  }

  deliver(packet: RecvPacket): void {
    if (!this.connection && !needsAcknowledgement(packet)) return;
    this.queue.push(packet);
    this.waitingBytes += sizeOf(packet);
    this.sendWaiting();
    if (this.waitingBytes > MAX_WAITING_BYTES) this.close();
  }

  acknowledge(messageId: string): void {
    const packet = this.unacknowledged.get(messageId);
    if (!packet) return;
    this.unacknowledged.delete(messageId);
    this.waitingBytes -= sizeOf(packet);
    this.sendWaiting();
  }

  /** Removes a recalled message from the queue, so that it isn't sent to the device later. */
  removeRecalled(messageId: string): void {
    const waiting = this.queue.find((packet) => packet.messageId === messageId);
    this.queue = this.queue.filter((packet) => packet !== waiting);
    if (waiting) this.waitingBytes -= sizeOf(waiting);
    this.acknowledge(messageId);
  }

  /** Closes the connection, if there is one, and drops all waiting packets. */
  close(): void {
    clearTimeout(this.removalTimer);
    const { connection } = this;
    this.connection = undefined;
    this.remove();
    connection?.close();
  }

  /** Logs this device out, because the user has switched to another device of the same kind. */
  yieldToOtherDevice(): void {
    this.connection?.disconnect(LOGGED_IN_ELSEWHERE);
    this.close();
  }

  private sendWaiting(): void {
    while (this.connection && this.queue.length > 0 && this.unacknowledged.size < MAX_UNACKNOWLEDGED) {
      const packet = this.queue.shift()!;
      if (needsAcknowledgement(packet)) this.unacknowledged.set(packet.messageId, packet);
      else this.waitingBytes -= sizeOf(packet);
      this.connection.write(packet);
    }
  }
}

const needsAcknowledgement = (packet: RecvPacket) => !(packet.flags & MessageFlag.noPersist);
/** Size in bytes on the network, where the content is encoded as Base64. */
const sizeOf = (packet: RecvPacket) => PACKET_OVERHEAD + (Buffer.byteLength(packet.payload) * 4) / 3;

/** All connected devices, and those that disconnected less than a minute ago. */
export class Devices {
  private readonly byUser = new Map<string, Map<string, Device>>();

  of(uid: string): Device[] {
    return [...(this.byUser.get(uid)?.values() ?? [])];
  }

  findOrCreate(uid: string, id: string, kind: number): Device {
    const devices = this.byUser.get(uid) ?? new Map<string, Device>();
    this.byUser.set(uid, devices);
    const device = devices.get(id) ?? new Device(id, kind, () => devices.delete(id));
    devices.set(id, device);
    return device;
  }
}
