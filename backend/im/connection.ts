import { randomBytes } from 'node:crypto';
import type { Socket } from 'node:net';
import { toBase64 } from '@/im/client/wire/base64';
import { decodePacket, encodeFrame, fromClient, negotiatedVersion } from '@/im/client/wire/codec';
import { FormatError } from '@/im/client/wire/FormatError';
import { FrameSplitter } from '@/im/client/wire/FrameSplitter';
import {
  ACCEPTED,
  type ConnectPacket,
  type PacketFromClient,
  type PacketFromServer,
  PacketType,
  type SendPacket,
} from '@/im/client/wire/packets';
import {
  deriveSessionCipher,
  makeKeyPair,
  openPacket,
  type SessionCipher,
  sealPacket,
} from '@/im/client/wire/SessionCipher';

const SERVER_VERSION = 4;
const NODE_ID = '1';
/** Somebody who hasn't said who he is by then, or has said more than that, isn't one of our clients. */
const HANDSHAKE_TIME = 15_000;
const HANDSHAKE_BYTES = 4096;
/** Clients ping every minute; after three of them the connection is dead. */
const LONGEST_SILENCE = 180_000;
/** A receiver that lets this much pile up is cut off; it gets the rest when it returns. */
const MAX_UNSENT = 8 * 1024 * 1024;
/** How long a closing connection may take to deliver its last packets. */
const FAREWELL_TIME = 2000;

export interface ConnectionHost {
  /** Checks who connects. Gives a reason code other than ACCEPTED to turn him away. */
  admit(packet: ConnectPacket): number;
  /** The handshake is done: packets may be written. */
  joined(connection: Connection, packet: ConnectPacket): void;
  /** A message in clear. */
  received(connection: Connection, packet: SendPacket): void;
  acknowledged(connection: Connection, messageId: string): void;
  left(connection: Connection): void;
}

/** One client's TCP connection: frames, handshake and cipher. What the packets mean is the host's business. */
export class Connection {
  private readonly splitter = new FrameSplitter(fromClient);
  private version = SERVER_VERSION;
  private cipher?: SessionCipher;
  private strangerBytes = 0;
  private closing = false;
  private silence: NodeJS.Timeout;

  constructor(
    private readonly socket: Socket,
    private readonly host: ConnectionHost,
  ) {
    this.silence = setTimeout(() => socket.destroy(), HANDSHAKE_TIME);
    socket.on('data', (chunk) => this.read(chunk));
    // Whatever ends a connection, "close" follows.
    socket.on('error', () => {});
    socket.on('close', () => {
      clearTimeout(this.silence);
      host.left(this);
    });
  }

  write(packet: PacketFromServer): void {
    if (this.closing || this.socket.destroyed) return;
    const sealed = packet.type === PacketType.recv ? sealPacket(packet, this.cipher!) : packet;
    this.socket.write(encodeFrame(sealed, this.version));
    if (this.socket.writableLength > MAX_UNSENT) this.socket.destroy();
  }

  /** Delivers what was written before, then closes. */
  close(): void {
    this.closing = true;
    this.socket.end();
    setTimeout(() => this.socket.destroy(), FAREWELL_TIME).unref();
  }

  /** Closes and tells the client not to come back. */
  sendOff(reasonCode: number): void {
    this.write({ type: PacketType.disconnect, reasonCode, reason: '' });
    this.close();
  }

  destroy(): void {
    this.socket.destroy();
  }

  private read(chunk: Buffer): void {
    try {
      if (!this.cipher) this.countStrangerBytes(chunk.length);
      this.splitter.push(chunk);
      // What arrives after the farewell counts as not sent: nobody could hear the answer.
      for (let frame = this.splitter.next(); frame && !this.closing; frame = this.splitter.next()) {
        const packet = decodePacket(frame, this.version, fromClient);
        if (this.cipher) this.onPacket(packet, this.cipher);
        else this.shakeHands(packet);
      }
      if (this.cipher) this.silence.refresh();
    } catch (error) {
      // After bytes that break the protocol, nothing can be trusted any more.
      this.socket.destroy();
      if (!(error instanceof FormatError)) console.error('IM connection dropped:', error);
    }
  }

  private onPacket(packet: PacketFromClient, cipher: SessionCipher): void {
    if (packet.type === PacketType.ping) this.write({ type: PacketType.pong });
    if (packet.type === PacketType.recvack) this.host.acknowledged(this, packet.messageId);
    if (packet.type === PacketType.send) {
      const opened = openPacket(packet, cipher);
      if (!opened) throw new FormatError('Signed with another key');
      this.host.received(this, opened);
    }
  }

  private shakeHands(packet: PacketFromClient): void {
    if (packet.type !== PacketType.connect) throw new FormatError('Packet before CONNECT');
    const keys = makeKeyPair((length) => randomBytes(length));
    const salt = randomBytes(8).toString('hex');
    const cipher = deriveSessionCipher(keys.privateKey, packet.clientKey, salt);
    const reasonCode = this.host.admit(packet);
    const serverKey = toBase64(keys.publicKey);
    const answer = {
      type: PacketType.connack,
      serverVersion: SERVER_VERSION,
      reasonCode,
      serverKey,
      salt,
    } as const;
    this.socket.write(encodeFrame({ ...answer, nodeId: NODE_ID }, packet.version));
    if (reasonCode !== ACCEPTED) {
      this.close();
      return;
    }
    this.version = negotiatedVersion(packet.version, SERVER_VERSION);
    this.cipher = cipher;
    clearTimeout(this.silence);
    this.silence = setTimeout(() => this.socket.destroy(), LONGEST_SILENCE);
    this.host.joined(this, packet);
  }

  private countStrangerBytes(count: number): void {
    this.strangerBytes += count;
    if (this.strangerBytes > HANDSHAKE_BYTES) throw new FormatError('Too much before CONNECT');
  }
}
