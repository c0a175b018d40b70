import { createServer, type Server } from 'node:net';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ACCEPTED, type ConnectPacket, PacketType, type SendPacket } from '@/im/client/wire/packets';
import { type Sessions, sessionId } from '../accounts/sessions';
import { listen } from '../listen';
import { isReachable } from '../people/personCard';
import type { Address } from '../settings';
import type { Collection } from '../storage/store';
import type { Stores } from '../stores';
import type { Chats } from './chats';
import { Connection, type ConnectionHost } from './connection';
import { type Device, LOGGED_IN_ELSEWHERE } from './devices';
import { findPerson } from './findPerson';
import { SendReason } from './rules';

/** Reason code of a refusing CONNACK. Any but ACCEPTED turns a client away. */
const UNKNOWN_TOKEN = 2;

/** Takes the clients' connections and passes on what they say. */
export class TcpServer implements ConnectionHost {
  private readonly server: Server;
  private readonly connections = new Set<Connection>();
  private readonly guests = new Map<Connection, { uid: string; token: string; device: Device }>();

  /** By person and kind of device: where the account is in use. */
  private readonly holders: Collection<{ device: string; session: string }>;

  constructor(
    private readonly chats: Chats,
    private readonly tokens: Sessions,
    private readonly backend: Stores,
  ) {
    this.holders = backend.store.collection('im_holders');
    this.server = createServer({ noDelay: true }, (socket) => {
      this.connections.add(new Connection(socket, this));
    });
  }

  listen(address: Address): Promise<number> {
    return listen(this.server, address);
  }

  close(): Promise<void> {
    for (const connection of this.connections) connection.destroy();
    return new Promise((resolve) => this.server.close(() => resolve()));
  }

  admit({ uid, token }: ConnectPacket): number {
    const person = findPerson(this.backend, uid);
    const isKnown = person && isReachable(this.backend, person) && this.tokens.userOf(token) === person.id;
    return isKnown ? ACCEPTED : UNKNOWN_TOKEN;
  }

  /** Whoever logged out, or was logged out, hears nothing any more. */
  disconnectStrangers(): void {
    for (const { token, device } of [...this.guests.values()]) if (!this.tokens.userOf(token)) device.leave();
  }

  joined(connection: Connection, { uid, token, deviceID, deviceFlag }: ConnectPacket): void {
    if (!this.takeOver(uid, deviceFlag, deviceID, token)) {
      connection.sendOff(LOGGED_IN_ELSEWHERE);
      return;
    }
    const device = this.chats.devices.enter(uid, deviceID, deviceFlag);
    for (const other of this.chats.devices.of(uid)) {
      if (other !== device && other.kind === deviceFlag) other.yieldToAnother();
    }
    this.guests.set(connection, { uid, token, device });
    device.attach(connection);
    if (this.chats.commands.has(uid)) this.chats.commands.push(uid, CmdType.SyncCmd);
  }

  /**
   * An account is in use on one device of each kind: on the one whose session began last, as at a start of the app, or
   * when its user wants it back. One that was away meanwhile and connects by itself doesn't drive the other out.
   */
  private takeOver(uid: string, kind: number, device: string, token: string): boolean {
    const key = `${uid} ${kind}`;
    const session = sessionId(token);
    const holder = this.holders.get(key);
    if (
      holder &&
      holder.device !== device &&
      this.tokens.startOf(holder.session) > this.tokens.startOf(session)
    )
      return false;
    if (holder?.session !== session) this.holders.put(key, { device, session });
    return true;
  }

  received(connection: Connection, packet: SendPacket): void {
    const { uid, device } = this.guests.get(connection)!;
    const { reasonCode, message } = this.take(uid, packet, device);
    connection.write({
      type: PacketType.sendack,
      messageId: String(message?.id ?? 0),
      clientSeq: packet.clientSeq,
      messageSeq: message?.seq ?? 0,
      reasonCode,
    });
  }

  acknowledged(connection: Connection, messageId: string): void {
    this.guests.get(connection)?.device.acknowledge(messageId);
  }

  left(connection: Connection): void {
    this.connections.delete(connection);
    this.guests.get(connection)?.device.detach(connection);
    this.guests.delete(connection);
  }

  private take(uid: string, packet: SendPacket, device: Device) {
    try {
      return this.chats.send(uid, { ...packet, to: packet.channelId, content: packet.payload }, device);
    } catch (error) {
      // Most likely a full disk. The sender is told, and may try again.
      console.error('Message not stored:', error);
      return { reasonCode: SendReason.failed, message: undefined };
    }
  }
}
