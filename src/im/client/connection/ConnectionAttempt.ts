/*
 * Opens a socket, performs the handshake and then carries encrypted packets until the attempt is
 * closed. `open` sends the connect packet; the server's answer arrives through `onData` and
 * `onPacket`, and `onConnack` derives the cipher, which marks the attempt as ready. Outgoing
 * frames pass through one queue in `write`, while incoming messages are decrypted and handed over
 * per network chunk. Failures of the socket, a write or the decoding are reported to the listener,
 * and the attempt doesn't close itself: its owner has to call `close`.
 */
import type { ImOptions } from '../ImOptions';
import type { ImPorts, ImSocket, Timer } from '../ports';
import { toBase64 } from '../wire/base64';
import { decodePacket, encodeFrame, fromServer } from '../wire/codec';
import { FormatError } from '../wire/FormatError';
import { FrameSplitter } from '../wire/FrameSplitter';
import { negotiatedVersion } from '../wire/packetCodecs';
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
  decryptPacket,
  deriveSessionCipher,
  encryptPacket,
  makeKeyPair,
  type SessionCipher,
} from '../wire/SessionCipher';
import { splitAddress } from './address';
import { Heartbeat } from './Heartbeat';
import { errorType } from './logFailure';
import { withTimeout } from './withTimeout';

/**
 * The maximum time until the server accepts the client, including the network check and the address lookup.
 */
const HANDSHAKE_TIMEOUT_MS = 15_000;
/**
 * The handshake timer keeps running meanwhile. If the steps before `open` took 12 s, it fires
 * after 3 s of opening, before this limit is reached.
 */
const OPEN_TIMEOUT_MS = 5_000;
/**
 * Applies to each write separately and starts when the write does, so time spent in the queue
 * doesn't count.
 */
const WRITE_TIMEOUT_MS = 5_000;

export interface AttemptListener {
  onAccepted(attempt: ConnectionAttempt): void;
  onRejected(attempt: ConnectionAttempt, reasonCode: number): void;
  /** Called with the valid, decrypted messages of one network chunk. */
  onMessages(attempt: ConnectionAttempt, packets: RecvPacket[]): void;
  onPacket(packet: SendackPacket | DisconnectPacket): void;
  onLost(attempt: ConnectionAttempt, reason: string): void;
}

/**
 * One connection to the server, including its handshake and encryption. Each reconnect needs a new instance.
 */
export class ConnectionAttempt {
  /**
   * Copied, because a logout empties the fields of the shared `ImOptions` object. `isCurrent`
   * compares the copies with the present values to notice this.
   */
  readonly uid: string;
  /** The id of the server node, or '0' before the handshake. */
  nodeId = '0';
  private readonly token: string;
  /**
   * Starts as the version the client offers, and becomes the negotiated one in `onConnack`.
   */
  private version: number;
  private readonly keys;
  private readonly frames = new FrameSplitter(fromServer);
  private readonly heartbeat: Heartbeat;
  /**
   * Starts in the constructor and not in `open`, so that the work before the socket is opened
   * counts towards the limit.
   */
  private readonly handshakeTimer: Timer;
  private socket?: ImSocket;
  /**
   * Undefined until the server has accepted the client, so it also tells whether the handshake is
   * complete.
   */
  private cipher?: SessionCipher;
  /**
   * The end of the write queue. It settles when the last queued write has finished.
   */
  private writes: Promise<void> = Promise.resolve();
  /**
   * Cancels a socket that is still being opened, and its signal also serves as the closed flag.
   */
  private readonly abortController = new AbortController();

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
      () => listener.onLost(this, 'handshake_timeout'),
      HANDSHAKE_TIMEOUT_MS,
    );
  }

  /**
   * Returns false after `close`, or if the account or its token has changed since the connection was created.
   */
  isCurrent(): boolean {
    const { uid, token } = this.options();
    return !this.isClosed && this.uid === uid && this.token === token;
  }

  /** Returns true if the handshake has succeeded and the connection is current. */
  isReady(): boolean {
    return this.cipher !== undefined && this.isCurrent();
  }

  /**
   * Returns the result of `work`. Throws if the connection was closed, or if the account has changed, in the
   * meantime.
   */
  async whileCurrent<T>(work: Promise<T>): Promise<T> {
    // The check must follow the wait, because the account can change or `close` can be called
    // while `work` is running.
    const result = await work;
    if (!this.isCurrent()) throw new Error('Superseded connection');
    return result;
  }

  async open(address: string, deviceID: string): Promise<void> {
    const { host, port } = splitAddress(address);
    // The socket is stored and its listeners are attached before `opening` resolves, so the
    // connect packet below can already be written and answered.
    const opening = this.ports
      .openSocket(host, port, this.abortController.signal)
      .then((socket) => this.onSocketOpened(socket));
    await this.whileCurrent(withTimeout(this.ports.clock, OPEN_TIMEOUT_MS, opening));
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
    this.abortController.abort();
    this.ports.clock.clearTimeout(this.handshakeTimer);
    this.heartbeat.stop();
    this.socket?.close();
  }

  private get isClosed(): boolean {
    return this.abortController.signal.aborted;
  }

  send(packet: PacketFromClient): Promise<void> {
    // Encoded when its turn comes, so a packet that waits in the queue during the handshake uses
    // the negotiated version.
    return this.write(() => encodeFrame(packet, this.version));
  }

  encodeMessage(packet: SendPacket): Uint8Array {
    // Requires a finished handshake, because there is no cipher before it. Callers should check
    // `isReady` first.
    return encodeFrame(encryptPacket(packet, this.cipher!), this.version);
  }

  /** Confirms to the server that the messages are stored. All confirmations are sent with a single write. */
  acknowledge(packets: readonly RecvPacket[]): void {
    // Messages with the `noPersist` flag aren't confirmed. If no others remain, nothing is
    // written.
    const persistent = packets.filter(({ flags }) => !(flags & MessageFlag.noPersist));
    if (persistent.length === 0) return;
    void this.write(() =>
      concatenate(
        persistent.map(({ flags, messageId, messageSeq }) =>
          encodeFrame({ type: PacketType.recvack, flags, messageId, messageSeq }, this.version),
        ),
      ),
    );
  }

  /**
   * Writes frames in the order of the calls. `makeFrame` is called after the previous write has finished. If
   * `makeFrame` returns undefined, nothing is written.
   */
  write(makeFrame: () => Uint8Array | undefined): Promise<void> {
    // `writeNow` catches encoding and socket errors, so a failed write doesn't block those queued
    // behind it. The returned promise therefore resolves even if the frame was dropped or failed;
    // the failure reaches the listener through `onLost`.
    this.writes = this.writes.then(() => this.writeNow(makeFrame));
    return this.writes;
  }

  private async writeNow(makeFrame: () => Uint8Array | undefined): Promise<void> {
    // Checked when the write starts and not when it is queued, so frames that were still waiting
    // are dropped after `close` or a change of account.
    if (!this.socket || !this.isCurrent()) return;
    // Records how far the write got, so that the reason given to `onLost` separates a frame that
    // couldn't be built from one that couldn't be written.
    let step = 'encode_error';
    try {
      const frame = makeFrame();
      if (!frame) return;
      step = 'flush_error';
      await withTimeout(this.ports.clock, WRITE_TIMEOUT_MS, this.socket.write(frame));
    } catch (error) {
      this.listener.onLost(this, `${step}:${errorType(error)}`);
    }
  }

  private onSocketOpened(socket: ImSocket): void {
    this.socket = socket;
    // The socket can open after `close`, for instance when the opening timed out. Nobody else
    // would close it then.
    if (this.isClosed) {
      socket.close();
      return;
    }
    socket.listen({
      data: (chunk) => this.onData(chunk),
      error: () => this.listener.onLost(this, 'socket_error'),
      end: () => this.listener.onLost(this, 'socket_done'),
    });
  }

  private onData(chunk: Uint8Array): void {
    const messages: RecvPacket[] = [];
    try {
      // A chunk can end in the middle of a frame or contain several, so the splitter keeps the
      // bytes and returns complete frames one at a time.
      this.frames.push(chunk);
      // Checked before each frame, because handling the previous one can make the listener close
      // the attempt. The remaining frames are then ignored.
      while (this.isCurrent()) {
        const frame = this.frames.next();
        if (!frame) break;
        const message = this.onPacket(decodePacket(frame, this.version, fromServer));
        if (message) messages.push(message);
      }
    } catch (error) {
      if (error instanceof FormatError) this.ports.log.error(error.message);
      this.listener.onLost(this, `decode_error:${errorType(error)}`);
    }
    // Also reached after a decoding error. If the listener has closed the attempt by then, the
    // messages already decoded are dropped without being acknowledged, so the server delivers them
    // again.
    if (messages.length > 0 && this.isCurrent()) this.listener.onMessages(this, messages);
  }

  /** Returns the decrypted message if the packet contains one. */
  private onPacket(packet: PacketFromServer): RecvPacket | undefined {
    // Guarantees that `decrypt` has a cipher, whatever order the server's packets arrive in.
    if (!this.cipher && packet.type !== PacketType.connack && packet.type !== PacketType.pong) {
      throw new FormatError('Authenticated packet before CONNACK');
    }
    switch (packet.type) {
      case PacketType.connack:
        this.onConnack(packet);
        return undefined;
      case PacketType.recv:
        return this.decrypt(packet);
      case PacketType.pong:
        this.heartbeat.onPong();
        return undefined;
      case PacketType.ping:
        return undefined;
      case PacketType.sendack:
      case PacketType.disconnect:
        this.listener.onPacket(packet);
        return undefined;
    }
  }

  private decrypt(packet: RecvPacket): RecvPacket | undefined {
    const message = decryptPacket(packet, this.cipher!);
    if (!message) this.listener.onLost(this, 'recv_crypto_error');
    return message;
  }

  private onConnack(packet: ConnackPacket): void {
    // A repeated CONNACK must not replace the cipher in the middle of a session or start the
    // heartbeat again.
    if (this.cipher) return;
    if (packet.reasonCode !== ACCEPTED) {
      this.listener.onRejected(this, packet.reasonCode);
      return;
    }
    const { serverKey, salt, serverVersion, nodeId } = packet;
    this.cipher = deriveSessionCipher(this.keys.privateKey, serverKey, salt);
    if (serverVersion !== undefined) this.ports.log.debug(`server protocol version: ${serverVersion}`);
    this.version = negotiatedVersion(this.version, serverVersion);
    // The constructor reads this value, so the next attempt with the same options offers the
    // reduced version at once.
    this.options().protocolVersion = this.version;
    this.nodeId = nodeId;
    this.ports.clock.clearTimeout(this.handshakeTimer);
    this.heartbeat.start(
      () => void this.send({ type: PacketType.ping }),
      () => this.listener.onLost(this, 'pong_timeout'),
    );
    // Comes last, because the listener may send immediately: the cipher, the version and `nodeId`
    // must be in place, and `isReady` must return true.
    this.listener.onAccepted(this);
  }
}

/**
 * Joins the frames without separators. Frames of 3 and 5 bytes give 8 bytes, with the second one
 * starting at index 3.
 */
function concatenate(frames: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(frames.reduce((length, frame) => length + frame.length, 0));
  let end = 0;
  for (const frame of frames) {
    all.set(frame, end);
    end += frame.length;
  }
  return all;
}
