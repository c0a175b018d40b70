/*
 * Writes and reads the packet bodies, with one codec per packet type in a table that is keyed by
 * type. The fields carry no tags, so `encode` and `decode` of a codec must handle the same fields
 * in the same order, or everything after the first difference is misread. Whether an optional
 * field is present depends on the protocol version, the setting byte or a header flag. The header
 * byte and the body length are left to the caller, which picks the codec and passes in the flags.
 */
import type { PacketReader, PacketWriter } from './fields';
import {
  type ConnackPacket,
  type ConnectPacket,
  type DisconnectPacket,
  MessageSetting,
  type Packet,
  PacketType,
  type RecvackPacket,
  type RecvPacket,
  type SendackPacket,
  type SendPacket,
} from './packets';

/** The bits of the setting byte that the app uses or stores. It ignores all others, and writes them as 0. */
const SETTING_BITS = MessageSetting.reserved | MessageSetting.topic | MessageSetting.stream;
const MIN_VERSION_WITH_EXPIRE = 3;
const MIN_VERSION_WITH_NODE_ID = 4;
/** If this header bit of CONNACK is set, the packet starts with the server's protocol version. */
export const HAS_SERVER_VERSION = 1;

/**
 * The lower version wins: 4 and 3 give 3. If the server didn't state its version, the client's
 * version applies, so 4 and undefined give 4.
 */
export function negotiatedVersion(clientVersion: number, serverVersion = clientVersion): number {
  return Math.min(clientVersion, serverVersion);
}

/** Writes and reads the fields of one packet type in the order that the protocol defines. */
export interface Codec<P extends Packet> {
  /**
   * Must get the same `version` as the receiver's `decode`, because it decides which fields exist.
   */
  encode(writer: PacketWriter, packet: P, version: number): void;
  /**
   * `flags` are the low three bits of the header byte. SEND, RECV and RECVACK copy them to the
   * packet, while CONNACK uses them to find out what its first field is.
   */
  decode(reader: PacketReader, flags: number, version: number): P;
}

const connect: Codec<ConnectPacket> = {
  encode(writer, packet) {
    writer.uint8(packet.version);
    writer.uint8(packet.deviceFlag);
    writer.string(packet.deviceID);
    writer.string(packet.uid);
    writer.string(packet.token);
    writer.uint64(packet.clientTimestamp);
    writer.string(packet.clientKey);
  },
  // JavaScript evaluates the properties of an object literal from top to bottom, so their order
  // here is the order of the reads. Sorting them would assign the wrong bytes to the fields. The
  // other codecs depend on this too.
  decode: (reader) => ({
    type: PacketType.connect,
    version: reader.uint8(),
    deviceFlag: reader.uint8(),
    deviceID: reader.string(),
    uid: reader.string(),
    token: reader.string(),
    clientTimestamp: Number(reader.uint64()),
    clientKey: reader.string(),
  }),
};

const connack: Codec<ConnackPacket> = {
  encode(writer, packet, version) {
    // `headerFlags` sets the header bit for this byte by the same condition. If the two differed,
    // the reader would start at the wrong field.
    if (packet.serverVersion !== undefined) writer.uint8(packet.serverVersion);
    writer.uint64(0); // The time difference between server and client, which clients don't use.
    writer.uint8(packet.reasonCode);
    writer.string(packet.serverKey);
    writer.string(packet.salt);
    // The packet itself announces the server's version, so the common version is determined here.
    // If the client offered 4 and the server has 3, the id is left out.
    if (negotiatedVersion(version, packet.serverVersion) >= MIN_VERSION_WITH_NODE_ID)
      writer.uint64(packet.nodeId);
  },
  decode(reader, flags, version) {
    const serverVersion = flags & HAS_SERVER_VERSION ? reader.uint8() : undefined;
    // The result isn't needed, but these eight bytes must be passed to reach the reason code.
    reader.uint64();
    return {
      type: PacketType.connack,
      serverVersion,
      reasonCode: reader.uint8(),
      serverKey: reader.string(),
      salt: reader.string(),
      nodeId: negotiatedVersion(version, serverVersion) >= MIN_VERSION_WITH_NODE_ID ? reader.uint64() : '0',
    };
  },
};

const send: Codec<SendPacket> = {
  encode(writer, packet, version) {
    writer.uint8(packet.setting & SETTING_BITS);
    writer.uint32(packet.clientSeq);
    writer.string(packet.clientMsgNo);
    // The stream bit tells the reader to expect this string, so it must be written even though the
    // packet has no stream number.
    if (packet.setting & MessageSetting.stream) writer.string('');
    writer.string(packet.channelId);
    writer.uint8(packet.channelType);
    // Before version 3, a lifetime is dropped here and the receiver gets 0.
    if (version >= MIN_VERSION_WITH_EXPIRE) writer.uint32(packet.expire);
    writer.string(packet.msgKey);
    // Without the setting bit, a topic in the packet isn't sent, and the receiver gets an empty
    // string.
    if (packet.setting & MessageSetting.topic) writer.string(packet.topic);
    writer.payload(packet.payload);
  },
  decode(reader, flags, version) {
    const setting = reader.uint8() & SETTING_BITS;
    const clientSeq = reader.uint32();
    const clientMsgNo = reader.string();
    if (setting & MessageSetting.stream) reader.string();
    return {
      type: PacketType.send,
      flags,
      setting,
      clientSeq,
      clientMsgNo,
      channelId: reader.string(),
      channelType: reader.uint8(),
      expire: version >= MIN_VERSION_WITH_EXPIRE ? reader.uint32() : 0,
      msgKey: reader.string(),
      topic: setting & MessageSetting.topic ? reader.string() : '',
      payload: reader.payload(),
    };
  },
};

/**
 * All fields have a fixed size, so the body has 17 bytes in each version.
 */
const sendack: Codec<SendackPacket> = {
  encode(writer, packet) {
    writer.uint64(packet.messageId);
    writer.uint32(packet.clientSeq);
    writer.uint32(packet.messageSeq);
    writer.uint8(packet.reasonCode);
  },
  decode: (reader) => ({
    type: PacketType.sendack,
    messageId: reader.uint64(),
    clientSeq: reader.uint32(),
    messageSeq: reader.uint32(),
    reasonCode: reader.uint8(),
  }),
};

/** The app doesn't use the additional fields of streamed messages. */
function skipStreamFields(reader: PacketReader): void {
  reader.string();
  reader.uint32();
  reader.uint8();
}

/**
 * Must match `skipStreamFields` field by field. The empty fields take 2 + 4 + 1 = 7 bytes.
 */
function writeEmptyStreamFields(writer: PacketWriter): void {
  writer.string('');
  writer.uint32(0);
  writer.uint8(0);
}

const recv: Codec<RecvPacket> = {
  encode(writer, packet, version) {
    writer.uint8(packet.setting & SETTING_BITS);
    writer.string(packet.msgKey);
    writer.string(packet.fromUID);
    writer.string(packet.channelId);
    writer.uint8(packet.channelType);
    if (version >= MIN_VERSION_WITH_EXPIRE) writer.uint32(packet.expire);
    writer.string(packet.clientMsgNo);
    // SEND has only a string in this place, but RECV has three stream fields.
    if (packet.setting & MessageSetting.stream) writeEmptyStreamFields(writer);
    writer.uint64(packet.messageId);
    writer.uint32(packet.messageSeq);
    writer.uint32(packet.messageTime);
    if (packet.setting & MessageSetting.topic) writer.string(packet.topic);
    writer.payload(packet.payload);
  },
  decode(reader, flags, version) {
    // The fields up to `clientMsgNo` are read into constants, because the stream fields may have
    // to be skipped before the object literal reads the rest.
    const setting = reader.uint8() & SETTING_BITS;
    const msgKey = reader.string();
    const fromUID = reader.string();
    const channelId = reader.string();
    const channelType = reader.uint8();
    const expire = version >= MIN_VERSION_WITH_EXPIRE ? reader.uint32() : 0;
    const clientMsgNo = reader.string();
    if (setting & MessageSetting.stream) skipStreamFields(reader);
    return {
      type: PacketType.recv,
      flags,
      setting,
      msgKey,
      fromUID,
      channelId,
      channelType,
      expire,
      clientMsgNo,
      messageId: reader.uint64(),
      messageSeq: reader.uint32(),
      messageTime: reader.uint32(),
      topic: setting & MessageSetting.topic ? reader.string() : '',
      payload: reader.payload(),
    };
  },
};

/**
 * `encode` doesn't write the flags, because `encodeFrame` puts them into the header byte.
 */
const recvack: Codec<RecvackPacket> = {
  encode(writer, packet) {
    writer.uint64(packet.messageId);
    writer.uint32(packet.messageSeq);
  },
  decode: (reader, flags) => ({
    type: PacketType.recvack,
    flags,
    messageId: reader.uint64(),
    messageSeq: reader.uint32(),
  }),
};

const disconnect: Codec<DisconnectPacket> = {
  encode(writer, packet) {
    writer.uint8(packet.reasonCode);
    writer.string(packet.reason);
  },
  decode: (reader) => ({
    type: PacketType.disconnect,
    reasonCode: reader.uint8(),
    reason: reader.string(),
  }),
};

/**
 * PING and PONG have no entry, because `encodeFrame` and `decodePacket` handle them before they
 * look up a codec. A new packet type with a body needs one here.
 */
export const codecs = {
  [PacketType.connect]: connect,
  [PacketType.connack]: connack,
  [PacketType.send]: send,
  [PacketType.sendack]: sendack,
  [PacketType.recv]: recv,
  [PacketType.recvack]: recvack,
  [PacketType.disconnect]: disconnect,
};
