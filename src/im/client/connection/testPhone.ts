/*
 * Simulates the surroundings of the IM client in memory. `ports` supplies the services the client
 * needs, and each successful `openSocket` call creates a `TestConnection` that acts as the server.
 * Bytes that the client writes are split into frames, decoded and kept in `received`, and a
 * CONNECT is answered with a CONNACK as `loginReply` demands. In the other direction, `send`
 * encodes packets and passes them to the listeners that the client registered with `listen`.
 * Messages can be encrypted and decrypted only after a CONNECT has been answered, because that
 * step derives the session cipher.
 */
import {
  type ImSocket,
  type NetworkKind,
  type Preferences,
  type SocketListeners,
  systemClock,
} from '../ports';
import { ChannelType } from '../store/records';
import { toBase64 } from '../wire/base64';
import { decodePacket, encodeFrame, fromClient } from '../wire/codec';
import { FrameSplitter } from '../wire/FrameSplitter';
import {
  ACCEPTED,
  MessageFlag,
  type PacketFromClient,
  type PacketFromServer,
  PacketType,
  type RecvPacket,
  type SendPacket,
} from '../wire/packets';
import {
  decryptPacket,
  deriveSessionCipher,
  encryptPacket,
  makeKeyPair,
  type SessionCipher,
} from '../wire/SessionCipher';

/**
 * The CONNACK carries this same value, so that the client can derive the cipher from the salt the
 * server used.
 */
const SALT = 'quonquonquonquon';
/** A reason code with which the server refuses a login. */
export const REFUSED = 2;
const randomBytes = (length: number) => crypto.getRandomValues(new Uint8Array(length));

/** A fake phone (network, clock, storage) for the IM client, with a simulated server. */
export class TestPhone {
  readonly connections: TestConnection[] = [];
  readonly log: string[] = [];
  network: NetworkKind[] = ['wifi'];
  /** The server's reply when the client connects. */
  loginReply: 'accepted' | 'refused' | 'none' = 'accepted';
  /**
   * Applies to both directions after login: client frames are decoded and server packets encoded
   * with it. The CONNACK alone is encoded with the client's version.
   */
  serverVersion = 4;
  isServerReachable = true;
  readonly ports = {
    clock: systemClock,
    // A constant, so that a value computed from it is the same in each run.
    random: () => 0.5,
    randomBytes,
    // Reads the field at the time of the call, so a test can change `network` while the client is
    // running.
    networkKinds: async () => this.network,
    preferences: memoryPreferences(),
    log: {
      debug: (text: string) => void this.log.push(`debug:${text}`),
      error: (text: string) => void this.log.push(`error:${text}`),
    },
    openSocket: async (host: string, port: number, _signal: AbortSignal) => {
      // Fails before a connection is created, so an unreachable server adds nothing to
      // `connections`.
      if (!this.isServerReachable) throw new Error('Unreachable');
      const connection = new TestConnection(this, `${host} ${port}`);
      this.connections.push(connection);
      return connection;
    },
  };

  /** The server's end of the latest connection. */
  get server(): TestConnection {
    return this.connections.at(-1)!;
  }
}

export function memoryPreferences(): Preferences {
  const values = new Map<string, string>();
  return {
    get: async (key: string) => values.get(key),
    // A missing key is parsed as `null`, which `??` turns into `missing`. Other falsy values
    // survive: a stored `0` is returned as 0.
    readJson: (key, missing) => JSON.parse(values.get(key) || 'null') ?? missing,
    set: async (key: string, value: string) => void values.set(key, value),
  };
}

/**
 * The server's end of one connection, which the client uses as its socket. The server can still send data
 * after the client has closed the socket.
 */
class TestConnection implements ImSocket {
  readonly received: PacketFromClient[] = [];
  isClosed = false;
  /** Tests replace this function to delay the client's writes. */
  onWrite: () => Promise<void> = async () => {};
  private readonly keys = makeKeyPair(randomBytes);
  private readonly frames = new FrameSplitter(fromClient);
  /**
   * Stays undefined with the login reply `none`.
   */
  private cipher?: SessionCipher;
  private listeners?: SocketListeners;

  constructor(
    private readonly phone: TestPhone,
    readonly address: string,
  ) {}

  listen(listeners: SocketListeners): void {
    this.listeners = listeners;
  }

  async write(bytes: Uint8Array): Promise<void> {
    // Comes before the bytes are processed: while a test holds up this promise, nothing is
    // received, and if it rejects, the write fails and its bytes are lost.
    await this.onWrite();
    this.frames.push(bytes);
    // One write can complete several frames or none, so frames are taken until the splitter has no
    // more.
    for (let frame = this.frames.next(); frame; frame = this.frames.next()) {
      const packet = decodePacket(frame, this.phone.serverVersion, fromClient);
      this.received.push(packet);
      if (packet.type === PacketType.connect) this.sendConnack(packet.clientKey, packet.version);
    }
  }

  close(): void {
    this.isClosed = true;
  }

  end(): void {
    this.listeners?.end();
  }

  fail(): void {
    this.listeners?.error(new Error('Broken pipe'));
  }

  /** Sends all packets in one chunk. */
  send(...packets: PacketFromServer[]): void {
    this.sendBytes(this.bytesOf(packets));
  }

  /** Encodes the packets as frames. Messages without a `msgKey` are encrypted and signed. */
  bytesOf(packets: readonly PacketFromServer[]): Uint8Array {
    // A message that already has a `msgKey` is sent unchanged, which lets a test deliver one with
    // a wrong key.
    const frames = packets.map((packet) =>
      encodeFrame(
        packet.type === PacketType.recv && !packet.msgKey ? encryptPacket(packet, this.cipher!) : packet,
        this.phone.serverVersion,
      ),
    );
    return Uint8Array.from(frames.flatMap((frame) => [...frame]));
  }

  sendBytes(chunk: Uint8Array): void {
    this.listeners?.data(chunk);
  }

  /** The received SEND packets, decrypted. */
  get messages(): SendPacket[] {
    return this.received
      .filter((packet) => packet.type === PacketType.send)
      .map((packet) => {
        const decrypted = decryptPacket(packet, this.cipher!);
        if (!decrypted) throw new Error('Wrong message key');
        return decrypted;
      });
  }

  /**
   * The message ID is 2^53 + 1, which a JavaScript number would round to 9007199254740992. It
   * survives only if the client keeps it as a string.
   */
  acknowledge(clientSeq: number, reasonCode = ACCEPTED): void {
    this.send({
      type: PacketType.sendack,
      messageId: '9007199254740993',
      clientSeq,
      messageSeq: 7,
      reasonCode,
    });
  }

  private sendConnack(clientKey: string, clientVersion: number): void {
    const { loginReply, serverVersion } = this.phone;
    if (loginReply === 'none') return;
    this.cipher = deriveSessionCipher(this.keys.privateKey, clientKey, SALT);
    const serverKey = toBase64(this.keys.publicKey);
    const connack = {
      type: PacketType.connack,
      serverVersion,
      reasonCode: loginReply === 'accepted' ? ACCEPTED : REFUSED,
      serverKey,
      salt: SALT,
      nodeId: '3',
    } as const;
    const frame = encodeFrame(connack, clientVersion);
    // Runs after `write` has handled the remaining complete frames, but before code that awaits
    // `write` continues.
    queueMicrotask(() => this.sendBytes(frame));
  }
}

/**
 * `changes` come last and override the defaults. For `messageSeq` 1, the ID is 9007199254740994;
 * the sum needs BigInt to stay exact.
 */
export function message(messageSeq: number, changes: Partial<RecvPacket> = {}): RecvPacket {
  return {
    type: PacketType.recv,
    flags: MessageFlag.unread,
    setting: 0,
    msgKey: '',
    fromUID: 'u2',
    channelId: 'u1',
    channelType: ChannelType.person,
    expire: 0,
    clientMsgNo: `m${messageSeq}`,
    messageId: String(9007199254740993n + BigInt(messageSeq)),
    messageSeq,
    messageTime: 1700000000,
    topic: '',
    payload: `{"type":1,"content":"${messageSeq}"}`,
    ...changes,
  };
}
