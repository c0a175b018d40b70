import { createServer, type Server } from 'node:net';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ACCEPTED, type ConnectPacket, PacketType, type SendPacket } from '@/im/client/wire/packets';
import { type Sessions, sessionId } from '../accounts/sessions';
import { listen } from '../listen';
import { isReachable } from '../people/userStatus';
import type { Address } from '../settings';
import type { Collection } from '../storage/store';
import type { Stores } from '../stores';
import type { Chats } from './chats';
import { Connection, type ConnectionHost } from './connection';
import { type Device, LOGGED_IN_ELSEWHERE } from './devices';
import { findUser } from './findUser';
import { SendReason } from './rules';

/** Reason code of a CONNACK packet. Every code except ACCEPTED rejects the client. */
const UNKNOWN_TOKEN = 2;

/** Accepts the clients' connections, authenticates users and passes on their messages. */
export class TcpServer implements ConnectionHost {
  private readonly server: Server;
  private readonly connections = new Set<Connection>();
  /** The connections whose login was accepted. */
  private readonly clients = new Map<Connection, { uid: string; token: string; device: Device }>();

  /** The device on which each account is in use, by uid and kind of device. */
  private readonly activeDevices: Collection<{ device: string; session: string }>;

  constructor(
    private readonly chats: Chats,
    private readonly tokens: Sessions,
    private readonly backend: Stores,
  ) {
    this.activeDevices = backend.store.collection('im_holders');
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

  authenticate({ uid, token }: ConnectPacket): number {
    const user = findUser(this.backend, uid);
    const isKnown = user && isReachable(this.backend, user) && this.tokens.userOf(token) === user.id;
    return isKnown ? ACCEPTED : UNKNOWN_TOKEN;
  }

  disconnectLoggedOut(): void {
    for (const { token, device } of [...this.clients.values()])
      if (!this.tokens.userOf(token)) device.close();
  }

  onConnected(connection: Connection, { uid, token, deviceID, deviceFlag }: ConnectPacket): void {
    if (!this.claimAccount(uid, deviceFlag, deviceID, token)) {
      connection.disconnect(LOGGED_IN_ELSEWHERE);
      return;
    }
    const device = this.chats.devices.findOrCreate(uid, deviceID, deviceFlag);
    for (const other of this.chats.devices.of(uid)) {
      if (other !== device && other.kind === deviceFlag) other.yieldToOtherDevice();
    }
    this.clients.set(connection, { uid, token, device });
    device.attach(connection);
    if (this.chats.commands.has(uid)) this.chats.commands.send(uid, CmdType.SyncCmd);
  }

  /**
   * Makes a device the active one of its kind. Returns false if another device has a newer
   * session. A session starts when the user opens the app or chooses to continue on this
   * device, so an old device that reconnects automatically can't disconnect the one in use.
   */
  private claimAccount(uid: string, kind: number, device: string, token: string): boolean {
    const key = `${uid} ${kind}`;
    const session = sessionId(token);
    const active = this.activeDevices.get(key);
    const isElsewhere = active !== undefined && active.device !== device;
    if (isElsewhere && this.tokens.startOf(active.session) > this.tokens.startOf(session)) return false;
    if (active?.session !== session) this.activeDevices.put(key, { device, session });
    return true;
  }

  onMessage(connection: Connection, packet: SendPacket): void {
    // `onConnected` disconnects rejected clients before they can send a message, so this one is in the map.
    const { uid, device } = this.clients.get(connection)!;
    const { reasonCode, message } = this.trySend(uid, packet, device);
    connection.write({
      type: PacketType.sendack,
      messageId: String(message?.id ?? 0),
      clientSeq: packet.clientSeq,
      messageSeq: message?.seq ?? 0,
      reasonCode,
    });
  }

  onAcknowledged(connection: Connection, messageId: string): void {
    this.clients.get(connection)?.device.acknowledge(messageId);
  }

  onClosed(connection: Connection): void {
    this.connections.delete(connection);
    this.clients.get(connection)?.device.detach(connection);
    this.clients.delete(connection);
  }

  private trySend(uid: string, packet: SendPacket, device: Device) {
    try {
      return this.chats.send(uid, { ...packet, to: packet.channelId, content: packet.payload }, device);
    } catch (error) {
      // Probably a full disk. The sender's app shows the message as failed, and can send it again.
      console.error('Message not stored:', error);
      return { reasonCode: SendReason.failed, message: undefined };
    }
  }
}
