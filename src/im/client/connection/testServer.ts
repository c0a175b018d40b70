/*
 * Lets a test run the IM client against an in-memory server that uses the real wire format and
 * encryption. The client opens a `TestConnection` through `ports.openSocket`, registers its
 * listeners and writes bytes, which come out as decoded packets in `received`. A CONNECT triggers
 * `answer`, which derives the session cipher and returns a CONNACK with the chosen `reasonCode`.
 * From then on, a test can send sealed messages with `send`, read the client's own with
 * `messages`, or break the connection with `end` and `fail`.
 */
import {
  type ImSocket,
  type NetworkKind,
  type Preferences,
  type SocketListeners,
  systemClock,
} from '../ports';
import { toBase64 } from '../wire/base64';
import { decodePacket, encodeFrame, fromClient } from '../wire/codec';
import { FrameSplitter } from '../wire/FrameSplitter';
import {
  ACCEPTED,
  type PacketFromClient,
  type PacketFromServer,
  PacketType,
  type RecvPacket,
  type SendPacket,
} from '../wire/packets';
import {
  deriveSessionCipher,
  makeKeyPair,
  openPacket,
  type SessionCipher,
  sealPacket,
} from '../wire/SessionCipher';

/**
 * Used for the server's cipher and also sent in the CONNACK, since both ends must derive the
 * cipher from the same salt.
 */
const SALT = 'quonquonquonquon';
const randomBytes = (length: number) => crypto.getRandomValues(new Uint8Array(length));

/** A phone and a server in one process: the network between them does what a test tells it. */
export class TestPhone {
  readonly connections: TestConnection[] = [];
  readonly log: string[] = [];
  network: NetworkKind[] = ['wifi'];
  /** How the server answers CONNECT; silence when undefined. */
  reasonCode: number | undefined = ACCEPTED;
  /**
   * Read again for each frame, so a change also affects connections that are already open.
   */
  serverVersion = 4;
  reachable = true;
  readonly ports = {
    clock: systemClock,
    // Fixed, so that calculations based on it give the same result in each run.
    random: () => 0.5,
    randomBytes,
    networkKinds: async () => this.network,
    preferences: memoryPreferences(),
    log: {
      debug: (text: string) => void this.log.push(`debug:${text}`),
      error: (text: string) => void this.log.push(`error:${text}`),
    },
    openSocket: async (host: string, port: number, _givenUp: AbortSignal) => {
      // The client sees a rejected promise, and `server` still returns the previous connection.
      if (!this.reachable) throw new Error('Unreachable');
      const connection = new TestConnection(this, `${host} ${port}`);
      this.connections.push(connection);
      return connection;
    },
  };

  /** The latest connection. */
  get server(): TestConnection {
    // Undefined, despite the type, until the first socket has been opened.
    return this.connections.at(-1)!;
  }
}

export function memoryPreferences(): Preferences {
  const values = new Map<string, string>();
  return {
    get: async (key: string) => values.get(key),
    // Both a missing key and a stored JSON `null` give `missing`, while a stored `false` is
    // returned as false.
    readJson: (key, missing) => JSON.parse(values.get(key) || 'null') ?? missing,
    set: async (key: string, value: string) => void values.set(key, value),
  };
}

/** One connection, seen from the server; the client holds it as its socket. It goes on talking to a closed one. */
export class TestConnection implements ImSocket {
  readonly received: PacketFromClient[] = [];
  closed = false;
  /** Settles the client's writes; replaced by a test to hold them up. */
  onWrite: () => Promise<void> = async () => {};
  /**
   * Each connection has its own key pair, so a reconnect leads to a different session cipher.
   */
  private readonly keys = makeKeyPair(randomBytes);
  private readonly frames = new FrameSplitter(fromClient);
  private cipher?: SessionCipher;
  private listeners?: SocketListeners;

  constructor(
    private readonly phone: TestPhone,
    readonly address: string,
  ) {}

  listen(listeners: SocketListeners): void {
    // Until this is called, `end`, `fail` and `sendBytes` have no effect, and their events aren't
    // kept for later.
    this.listeners = listeners;
  }

  async write(bytes: Uint8Array): Promise<void> {
    // The client's bytes count as received only after this promise resolves, so a test can keep a
    // write pending for as long as it needs.
    await this.onWrite();
    this.frames.push(bytes);
    for (let frame = this.frames.next(); frame; frame = this.frames.next()) {
      const packet = decodePacket(frame, this.phone.serverVersion, fromClient);
      this.received.push(packet);
      if (packet.type === PacketType.connect) this.answer(packet.clientKey, packet.version);
    }
  }

  close(): void {
    // Keeps the listeners, so data sent after this still reaches the client.
    this.closed = true;
  }

  end(): void {
    this.listeners?.end();
  }

  fail(): void {
    this.listeners?.error(new Error('Broken pipe'));
  }

  /** Everything in one chunk. */
  send(...packets: PacketFromServer[]): void {
    this.sendBytes(this.bytesOf(packets));
  }

  /** The packets as they travel, messages sealed for the client. */
  bytesOf(packets: readonly PacketFromServer[]): Uint8Array {
    // Sealing needs the cipher, so a message without a `msgKey` can be sent only after CONNECT has
    // been answered. Other packets don't depend on it.
    const frames = packets.map((packet) =>
      encodeFrame(
        packet.type === PacketType.recv && !packet.msgKey ? sealPacket(packet, this.cipher!) : packet,
        this.phone.serverVersion,
      ),
    );
    return Uint8Array.from(frames.flatMap((frame) => [...frame]));
  }

  sendBytes(chunk: Uint8Array): void {
    this.listeners?.data(chunk);
  }

  /** The SENDs that have arrived, with their contents in clear. */
  get messages(): SendPacket[] {
    return this.received
      .filter((packet) => packet.type === PacketType.send)
      .map((packet) => {
        // Opening also checks the message key, so a test that reads `messages` fails if the client
        // sealed one wrongly.
        const opened = openPacket(packet, this.cipher!);
        if (!opened) throw new Error('Wrong message key');
        return opened;
      });
  }

  acknowledge(clientSeq: number, reasonCode = ACCEPTED): void {
    this.send({
      type: PacketType.sendack,
      messageId: '9007199254740993',
      clientSeq,
      messageSeq: 7,
      reasonCode,
    });
  }

  /**
   * The cipher combines the server's private key with the client's public key. The CONNACK carries
   * the server's public key, from which the client derives the matching cipher. This happens for
   * refusals too.
   */
  private answer(clientKey: string, clientVersion: number): void {
    const { reasonCode, serverVersion } = this.phone;
    if (reasonCode === undefined) return;
    this.cipher = deriveSessionCipher(this.keys.privateKey, clientKey, SALT);
    const serverKey = toBase64(this.keys.publicKey);
    const connack = {
      type: PacketType.connack,
      serverVersion,
      reasonCode,
      serverKey,
      salt: SALT,
      nodeId: '3',
    } as const;
    // Uses the version from the CONNECT, because the client learns the server's version only from
    // this packet.
    const frame = encodeFrame(connack, clientVersion);
    // Delivers the CONNACK after the loop in `write` has finished, not in the middle of it.
    queueMicrotask(() => this.sendBytes(frame));
  }
}

/**
 * Derives `clientMsgNo`, `messageId` and the text from `messageSeq`, so that messages with
 * different numbers differ in all of them. Number 2 gives `m2`, the ID 9007199254740995 and the
 * text "2".
 */
export function message(messageSeq: number, changes: Partial<RecvPacket> = {}): RecvPacket {
  return {
    type: PacketType.recv,
    flags: 2,
    setting: 0,
    msgKey: '',
    fromUID: 'u2',
    channelId: 'u1',
    channelType: 1,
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
