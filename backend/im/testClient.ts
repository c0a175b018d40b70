import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import type { JsonObject } from '@bufbuild/protobuf';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { toBase64 } from '@/im/client/wire/base64';
import { decodePacket, encodeFrame, fromServer } from '@/im/client/wire/codec';
import { FrameSplitter } from '@/im/client/wire/FrameSplitter';
import {
  ACCEPTED,
  type ConnackPacket,
  MessageFlag,
  type PacketFromClient,
  type PacketFromServer,
  PacketType,
  type RecvPacket,
} from '@/im/client/wire/packets';
import {
  decryptPacket,
  deriveSessionCipher,
  encryptPacket,
  makeKeyPair,
  type SessionCipher,
} from '@/im/client/wire/SessionCipher';
import { CmdContent } from '@/im/contents';

const LATEST_VERSION = 4;

export interface Login {
  uid: string;
  token: string;
  deviceID?: string;
  deviceFlag?: number;
  /** Version of the protocol. By default, the latest one. */
  version?: number;
}

/** An IM client for tests. It sends only what the test requests, and collects all received packets. */
export class TestClient {
  readonly packets: PacketFromServer[] = [];
  isClosed = false;
  private readonly splitter = new FrameSplitter(fromServer);
  private readonly keys = makeKeyPair((length) => randomBytes(length));
  private cipher?: SessionCipher;
  private version: number;
  /** Resolves the promise of `nextChange`. */
  private wake = () => {};

  private constructor(
    readonly socket: Socket,
    login: Login,
  ) {
    this.version = login.version ?? LATEST_VERSION;
    socket.on('data', (chunk) => this.read(chunk));
    socket.on('error', () => {});
    socket.on('close', () => {
      this.isClosed = true;
      this.wake();
    });
  }

  /** Opens a connection and sends CONNECT. */
  static async open(address: string, login: Login): Promise<TestClient> {
    const [host, port] = address.split(':');
    const socket = connect(Number(port), host);
    await once(socket, 'connect');
    const client = new TestClient(socket, login);
    client.write({
      type: PacketType.connect,
      version: client.version,
      deviceFlag: login.deviceFlag ?? 0,
      deviceID: login.deviceID ?? 'phone',
      uid: login.uid,
      token: login.token,
      clientTimestamp: Date.now(),
      clientKey: toBase64(client.keys.publicKey),
    });
    return client;
  }

  /** Connects, and waits until the server has accepted the login. */
  static async join(address: string, login: Login): Promise<TestClient> {
    const client = await TestClient.open(address, login);
    const { reasonCode } = await client.next(PacketType.connack);
    if (reasonCode !== ACCEPTED) throw new Error(`Login rejected with reason code ${reasonCode}`);
    return client;
  }

  write(packet: PacketFromClient): void {
    const encrypted = packet.type === PacketType.send ? encryptPacket(packet, this.cipher!) : packet;
    this.socket.write(encodeFrame(encrypted, this.version));
  }

  /** Sends a message without waiting for its acknowledgement. */
  send(
    channelId: string,
    content: JsonObject,
    clientMsgNo: string = randomUUID(),
    flags: number = MessageFlag.unread,
  ): void {
    this.write({
      type: PacketType.send,
      flags,
      setting: 0,
      clientSeq: 1,
      clientMsgNo,
      channelId,
      channelType: ChannelType.ChannelTypePerson,
      expire: 0,
      msgKey: '',
      topic: '',
      payload: JSON.stringify(content),
    });
  }

  acknowledge({ messageId, messageSeq, flags }: RecvPacket): void {
    this.write({ type: PacketType.recvack, flags, messageId, messageSeq });
  }

  /** Removes and returns the first received packet of this type. Waits if there is none yet. */
  async next<T extends PacketFromServer['type']>(type: T): Promise<Extract<PacketFromServer, { type: T }>> {
    for (;;) {
      const index = this.packets.findIndex((packet) => packet.type === type);
      if (index >= 0) return this.packets.splice(index, 1)[0] as Extract<PacketFromServer, { type: T }>;
      if (this.isClosed) throw new Error(`The connection closed before a packet of type ${type} arrived`);
      await this.nextChange();
    }
  }

  async closed(): Promise<void> {
    while (!this.isClosed) await this.nextChange();
  }

  /** Waits until the server has handled everything that this client has sent. */
  async ping(): Promise<void> {
    this.write({ type: PacketType.ping });
    await this.next(PacketType.pong);
  }

  /**
   * Waits for all packets that the server has sent so far. Returns the `packets` that the test hasn't read
   * yet. Packets that arrive later are added to the same array.
   */
  async settled(): Promise<PacketFromServer[]> {
    await this.ping();
    return this.packets;
  }

  /**
   * Resolves when something has been received, or the connection has closed. Only the latest call resolves, so
   * a test can't wait for two things at the same time.
   */
  private nextChange(): Promise<void> {
    return new Promise((resolve) => {
      this.wake = resolve;
    });
  }

  private read(chunk: Uint8Array): void {
    this.splitter.push(chunk);
    for (let frame = this.splitter.next(); frame; frame = this.splitter.next()) {
      const packet = decodePacket(frame, this.version, fromServer);
      if (packet.type === PacketType.connack) this.onConnack(packet);
      this.packets.push(packet.type === PacketType.recv ? decryptPacket(packet, this.cipher!)! : packet);
    }
    this.wake();
  }

  private onConnack(packet: ConnackPacket): void {
    if (packet.reasonCode !== ACCEPTED) return;
    this.version = Math.min(this.version, packet.serverVersion ?? this.version);
    this.cipher = deriveSessionCipher(this.keys.privateKey, packet.serverKey, packet.salt);
  }
}

/** The texts of the received messages, in order. All of them must be text messages. */
export const textsOf = (packets: readonly PacketFromServer[]): string[] =>
  packets.flatMap((packet) =>
    packet.type === PacketType.recv && !(packet.flags & MessageFlag.noPersist)
      ? [JSON.parse(packet.payload).text.content as string]
      : [],
  );

/** The commands among the received packets, in order. */
export const commandsOf = (packets: readonly PacketFromServer[]): { cmd: string; param: JsonObject }[] =>
  packets.flatMap((packet) => {
    const content = packet.type === PacketType.recv ? JSON.parse(packet.payload) : {};
    return content.type === CmdContent.type ? [{ cmd: content.cmd, param: content.param }] : [];
  });
