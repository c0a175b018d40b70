import { randomBytes } from 'node:crypto';
import type { Socket } from 'node:net';
import { toBase64 } from '@/im/client/wire/base64';
import { decodePacket, encodeFrame, fromClient } from '@/im/client/wire/codec';
import { FormatError } from '@/im/client/wire/FormatError';
import { FrameSplitter } from '@/im/client/wire/FrameSplitter';
import { negotiatedVersion } from '@/im/client/wire/packetCodecs';
import {
  ACCEPTED,
  type ConnectPacket,
  type PacketFromClient,
  type PacketFromServer,
  PacketType,
  type SendPacket,
} from '@/im/client/wire/packets';
import {
  decryptPacket,
  deriveSessionCipher,
  encryptPacket,
  makeKeyPair,
  type SessionCipher,
} from '@/im/client/wire/SessionCipher';

const SERVER_VERSION = 4;
const NODE_ID = '1';
/** Limits for the handshake. A client that exceeds one of them is disconnected. */
const HANDSHAKE_TIMEOUT_MS = 15_000;
const MAX_HANDSHAKE_BYTES = 4096;
/** Clients ping every minute, so the connection is dead after three missed pings. */
const IDLE_TIMEOUT_MS = 180_000;
/** A client that reads too slowly is disconnected. It gets the missing messages when it returns. */
export const MAX_UNSENT_BYTES = 8 * 1024 * 1024;
/** How long a closing connection may take to send its last packets. */
const CLOSE_TIMEOUT_MS = 2000;

export interface ConnectionHost {
  /** Returns `ACCEPTED`, or the reason code for rejecting the client. */
  authenticate(packet: ConnectPacket): number;
  /** Called after the handshake. From now on, packets can be written. */
  onConnected(connection: Connection, packet: ConnectPacket): void;
  /** Called with each decrypted message. */
  onMessage(connection: Connection, packet: SendPacket): void;
  onAcknowledged(connection: Connection, messageId: string): void;
  onClosed(connection: Connection): void;
}

/**
 * A client's TCP connection, with framing, handshake and encryption. The `ConnectionHost` handles the
 * packets.
 */
export class Connection {
  private readonly splitter = new FrameSplitter(fromClient);
  private version = SERVER_VERSION;
  private cipher?: SessionCipher;
  private handshakeBytes = 0;
  private isClosing = false;
  private idleTimer: NodeJS.Timeout;

  constructor(
    private readonly socket: Socket,
    private readonly host: ConnectionHost,
  ) {
    this.idleTimer = setTimeout(() => socket.destroy(), HANDSHAKE_TIMEOUT_MS);
    socket.on('data', (chunk) => this.read(chunk));
    // Nothing has to be done here, because a 'close' event follows every error.
    socket.on('error', () => {});
    socket.on('close', () => {
      clearTimeout(this.idleTimer);
      host.onClosed(this);
    });
  }

  write(packet: PacketFromServer): void {
    if (this.isClosing || this.socket.destroyed) return;
    const encrypted = packet.type === PacketType.recv ? encryptPacket(packet, this.cipher!) : packet;
    this.socket.write(encodeFrame(encrypted, this.version));
    if (this.socket.writableLength > MAX_UNSENT_BYTES) this.socket.destroy();
  }

  /** Sends what was written before, then closes the connection. */
  close(): void {
    this.isClosing = true;
    this.socket.end();
    setTimeout(() => this.socket.destroy(), CLOSE_TIMEOUT_MS).unref();
  }

  /** Closes the connection, and tells the client not to reconnect automatically. */
  disconnect(reasonCode: number): void {
    this.write({ type: PacketType.disconnect, reasonCode, reason: '' });
    this.close();
  }

  destroy(): void {
    this.socket.destroy();
  }

  private read(chunk: Buffer): void {
    try {
      if (!this.cipher) this.countHandshakeBytes(chunk.length);
      this.splitter.push(chunk);
      // Ignores packets after `close`: the client couldn't receive a response, and will send them again.
      for (let frame = this.splitter.next(); frame && !this.isClosing; frame = this.splitter.next()) {
        const packet = decodePacket(frame, this.version, fromClient);
        if (this.cipher) this.onPacket(packet, this.cipher);
        else this.handshake(packet);
      }
      if (this.cipher) this.idleTimer.refresh();
    } catch (error) {
      // After invalid bytes, the rest of the stream can't be trusted.
      this.socket.destroy();
      if (!(error instanceof FormatError)) console.error('IM connection dropped:', error);
    }
  }

  private onPacket(packet: PacketFromClient, cipher: SessionCipher): void {
    // All other packets are ignored.
    if (packet.type === PacketType.ping) this.write({ type: PacketType.pong });
    if (packet.type === PacketType.recvack) this.host.onAcknowledged(this, packet.messageId);
    if (packet.type === PacketType.send) {
      const opened = decryptPacket(packet, cipher);
      if (!opened) throw new FormatError('Signed with another key');
      this.host.onMessage(this, opened);
    }
  }

  private handshake(packet: PacketFromClient): void {
    if (packet.type !== PacketType.connect) throw new FormatError('Packet before CONNECT');
    const keys = makeKeyPair((length) => randomBytes(length));
    const salt = randomBytes(8).toString('hex');
    const cipher = deriveSessionCipher(keys.privateKey, packet.clientKey, salt);
    const reasonCode = this.host.authenticate(packet);
    const answer: PacketFromServer = {
      type: PacketType.connack,
      serverVersion: SERVER_VERSION,
      reasonCode,
      serverKey: toBase64(keys.publicKey),
      salt,
      nodeId: NODE_ID,
    };
    this.socket.write(encodeFrame(answer, packet.version));
    if (reasonCode !== ACCEPTED) {
      this.close();
      return;
    }
    this.version = negotiatedVersion(packet.version, SERVER_VERSION);
    this.cipher = cipher;
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.socket.destroy(), IDLE_TIMEOUT_MS);
    this.host.onConnected(this, packet);
  }

  private countHandshakeBytes(count: number): void {
    this.handshakeBytes += count;
    if (this.handshakeBytes > MAX_HANDSHAKE_BYTES) throw new FormatError('Too much before CONNECT');
  }
}
