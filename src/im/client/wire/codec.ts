import { FormatError } from './FormatError';
import { PacketReader, PacketWriter } from './fields';
import { type Codec, codecs, HAS_SERVER_VERSION } from './packetCodecs';
import { type Packet, type PacketFromClient, type PacketFromServer, PacketType } from './packets';

export const MAX_BODY_BYTES = 0x200000;

const FLAG_BITS = 0x07;

/** The packets that one side of the connection may send. */
export interface Sender<P extends Packet> {
  readonly types: ReadonlySet<PacketType>;
  /** The packet type that this side sends as a single byte, without a length. */
  readonly oneByteType: P['type'];
}

export const fromServer: Sender<PacketFromServer> = {
  types: new Set([
    PacketType.connack,
    PacketType.sendack,
    PacketType.recv,
    PacketType.disconnect,
    PacketType.ping,
    PacketType.pong,
  ]),
  oneByteType: PacketType.pong,
};

export const fromClient: Sender<PacketFromClient> = {
  types: new Set([PacketType.connect, PacketType.send, PacketType.recvack, PacketType.ping]),
  oneByteType: PacketType.ping,
};

/** `version` is the negotiated protocol version, or for CONNACK the version that the client offered. */
export function encodeFrame(packet: Packet, version: number): Uint8Array {
  if (packet.type === PacketType.ping || packet.type === PacketType.pong) {
    return Uint8Array.of(packet.type << 4);
  }
  const writer = new PacketWriter();
  const codec = codecs[packet.type] as Codec<typeof packet>;
  codec.encode(writer, packet, version);
  return writer.frame((packet.type << 4) | headerFlags(packet), MAX_BODY_BYTES);
}

/** Decodes one complete frame. `FrameSplitter` extracts frames from the byte stream. */
export function decodePacket<P extends Packet>(frame: Uint8Array, version: number, sender: Sender<P>): P {
  const reader = new PacketReader(frame);
  const header = reader.uint8();
  const type = header >> 4;
  if (!sender.types.has(type)) throw new FormatError(`不支持的协议包->${type}`);
  if (type === PacketType.ping || type === PacketType.pong) return { type } as P;
  reader.skipVarint();
  return codecs[type as keyof typeof codecs].decode(reader, header & FLAG_BITS, version) as P;
}

function headerFlags(packet: Packet): number {
  if (packet.type === PacketType.connack) return packet.serverVersion === undefined ? 0 : HAS_SERVER_VERSION;
  return 'flags' in packet ? packet.flags & FLAG_BITS : 0;
}
