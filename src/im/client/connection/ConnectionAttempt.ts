import type { ImOptions } from '../ImOptions';
import type { ImPorts, ImSocket, Timer } from '../ports';
import { toBase64 } from '../wire/base64';
import { decodePacket, encodeFrame, fromServer, negotiatedVersion } from '../wire/codec';
import { FormatError } from '../wire/FormatError';
import { FrameSplitter } from '../wire/FrameSplitter';
import {
  ACCEPTED,
  type ConnackPacket,
  type DisconnectPacket,
  MessageFlag,
  type PacketFromClient,
  type PacketFromServer,
  PacketType,
  type RecvPacket,
  type SendackPacket,
  type SendPacket,
} from '../wire/packets';
import {
  deriveSessionCipher,
  makeKeyPair,
  openPacket,
  type SessionCipher,
  sealPacket,
} from '../wire/SessionCipher';
import { splitAddress } from './address';
import { Heartbeat } from './Heartbeat';
import { errorType } from './logFailure';
import { withTimeout } from './withTimeout';

/** From the first step, whatever it waits for, to the server's yes. */
const HANDSHAKE_TIMEOUT = 15_000;
const OPEN_TIMEOUT = 5_000;
const FLUSH_TIMEOUT = 5_000;

export interface AttemptListener {
  onAccepted(attempt: ConnectionAttempt): void;
  onRejected(attempt: ConnectionAttempt, reasonCode: number): void;
  /** The verified messages of one chunk from the network. */
  onMessages(attempt: ConnectionAttempt, packets: RecvPacket[]): void;
  onPacket(packet: SendackPacket | DisconnectPacket): void;
  onBroken(attempt: ConnectionAttempt, reason: string): void;
}

/** One socket to the server and its cipher, from the first try to connect until it is given up. */
export class ConnectionAttempt {
  readonly uid: string;
  /** Of the server that answered; '0' until then. */
  nodeId = '0';
  private readonly token: string;
  private version: number;
  private readonly keys;
  private readonly frames = new FrameSplitter(fromServer);
  private readonly heartbeat: Heartbeat;
  private readonly handshakeTimer: Timer;
  private socket?: ImSocket;
  private cipher?: SessionCipher;
  private writes: Promise<void> = Promise.resolve();
  private readonly givenUp = new AbortController();

  constructor(
    readonly generation: number,
    private readonly options: () => ImOptions,
    private readonly ports: ImPorts,
    private readonly listener: AttemptListener,
  ) {
    const { uid, token, protocolVersion } = options();
    this.uid = uid;
    this.token = token;
    this.version = protocolVersion;
    this.keys = makeKeyPair(ports.randomBytes);
    this.heartbeat = new Heartbeat(ports.clock);
    this.handshakeTimer = ports.clock.setTimeout(
      () => listener.onBroken(this, 'handshake_timeout'),
      HANDSHAKE_TIMEOUT,
    );
  }

  /** False once another connection, another account or a disconnect has taken its place. */
  isCurrent(): boolean {
    const { uid, token } = this.options();
    return !this.isClosed && this.uid === uid && this.token === token;
  }

  /** Whether the server has accepted it. */
  isReady(): boolean {
    return this.cipher !== undefined && this.isCurrent();
  }

  /** The result of the work; a superseded attempt ends its caller here. */
  async whileCurrent<T>(work: Promise<T>): Promise<T> {
    const result = await work;
    if (!this.isCurrent()) throw new Error('Superseded connection');
    return result;
  }

  async open(address: string, deviceID: string): Promise<void> {
    const { host, port } = splitAddress(address);
    const opening = this.ports
      .openSocket(host, port, this.givenUp.signal)
      .then((socket) => this.adopt(socket));
    await this.whileCurrent(withTimeout(this.ports.clock, OPEN_TIMEOUT, opening));
    await this.send({
      type: PacketType.connect,
      version: this.version,
      deviceFlag: 0,
      deviceID,
      uid: this.uid,
      token: this.token,
      clientTimestamp: this.ports.clock.now(),
      clientKey: toBase64(this.keys.publicKey),
    });
  }

  close(): void {
    this.givenUp.abort();
    this.ports.clock.clearTimeout(this.handshakeTimer);
    this.heartbeat.stop();
    this.socket?.close();
  }

  private get isClosed(): boolean {
    return this.givenUp.signal.aborted;
  }

  send(packet: PacketFromClient): Promise<void> {
    return this.write(() => encodeFrame(packet, this.version));
  }

  /** The frame of a message whose payload is still in clear. */
  seal(packet: SendPacket): Uint8Array {
    return encodeFrame(sealPacket(packet, this.cipher!), this.version);
  }

  /** Tells the server that the messages are kept, all in one write. */
  acknowledge(packets: readonly RecvPacket[]): void {
    const kept = packets.filter(({ flags }) => !(flags & MessageFlag.noPersist));
    if (kept.length === 0) return;
    void this.write(() =>
      joined(
        kept.map(({ flags, messageId, messageSeq }) =>
          encodeFrame({ type: PacketType.recvack, flags, messageId, messageSeq }, this.version),
        ),
      ),
    );
  }

  /** Writes go out in the order of the calls. Each frame is made when its turn has come; none means no write. */
  write(makeFrame: () => Uint8Array | undefined): Promise<void> {
    this.writes = this.writes.then(() => this.writeNow(makeFrame));
    return this.writes;
  }

  private async writeNow(makeFrame: () => Uint8Array | undefined): Promise<void> {
    if (!this.socket || !this.isCurrent()) return;
    let step = 'encode_error';
    try {
      const frame = makeFrame();
      if (!frame) return;
      step = 'flush_error';
      await withTimeout(this.ports.clock, FLUSH_TIMEOUT, this.socket.write(frame));
    } catch (error) {
      this.listener.onBroken(this, `${step}:${errorType(error)}`);
    }
  }

  private adopt(socket: ImSocket): void {
    this.socket = socket;
    if (this.isClosed) {
      socket.close(); // it opened too late
      return;
    }
    socket.listen({
      data: (chunk) => this.onData(chunk),
      error: () => this.listener.onBroken(this, 'socket_error'),
      end: () => this.listener.onBroken(this, 'socket_done'),
    });
  }

  private onData(chunk: Uint8Array): void {
    const messages: RecvPacket[] = [];
    try {
      this.frames.push(chunk);
      while (this.isCurrent()) {
        const frame = this.frames.next();
        if (!frame) break;
        this.onPacket(decodePacket(frame, this.version, fromServer), messages);
      }
    } catch (error) {
      if (error instanceof FormatError) this.ports.log.error(error.message);
      this.listener.onBroken(this, `decode_error:${errorType(error)}`);
    }
    if (messages.length > 0 && this.isCurrent()) this.listener.onMessages(this, messages);
  }

  private onPacket(packet: PacketFromServer, messages: RecvPacket[]): void {
    if (packet.type === PacketType.connack) {
      this.onConnack(packet);
    } else if (!this.cipher) {
      if (packet.type !== PacketType.pong) throw new FormatError('Authenticated packet before CONNACK');
    } else if (packet.type === PacketType.recv) {
      const message = openPacket(packet, this.cipher);
      if (message) messages.push(message);
      else this.listener.onBroken(this, 'recv_crypto_error');
    } else if (packet.type === PacketType.pong) {
      this.heartbeat.onPong();
    } else if (packet.type !== PacketType.ping) {
      this.listener.onPacket(packet);
    }
  }

  private onConnack(packet: ConnackPacket): void {
    if (this.cipher) return;
    if (packet.reasonCode !== ACCEPTED) {
      this.listener.onRejected(this, packet.reasonCode);
      return;
    }
    const { serverKey, salt, serverVersion, nodeId } = packet;
    this.cipher = deriveSessionCipher(this.keys.privateKey, serverKey, salt);
    if (serverVersion !== undefined) this.ports.log.debug(`server protocol version: ${serverVersion}`);
    this.version = negotiatedVersion(this.version, serverVersion);
    this.options().protocolVersion = this.version;
    this.nodeId = nodeId;
    this.ports.clock.clearTimeout(this.handshakeTimer);
    this.heartbeat.start(
      () => void this.send({ type: PacketType.ping }),
      () => this.listener.onBroken(this, 'pong_timeout'),
    );
    this.listener.onAccepted(this);
  }
}

function joined(frames: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(frames.reduce((length, frame) => length + frame.length, 0));
  let end = 0;
  for (const frame of frames) {
    all.set(frame, end);
    end += frame.length;
  }
  return all;
}
