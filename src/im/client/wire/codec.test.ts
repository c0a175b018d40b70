/*
 * Checks the frame encoder and decoder against bytes written out by hand. Each case in the table
 * pairs a packet with its frame and is run both ways: encoding must give the frame, and decoding
 * must give the packet. The tests after the table cover what such a pair can't show, such as
 * ignored bits, a PING with an extra byte, malformed frames and the two size limits.
 */
import { describe, expect, it } from 'vitest';
import { decodePacket, encodeFrame, fromClient, fromServer, MAX_BODY_BYTES } from './codec';
import { type Packet, type PacketFromClient, PacketType, type RecvPacket } from './packets';
import { bytes, hexOf } from './testBytes';

// The tests compare with frames written by hand, because the simulated server uses the same codec and would
// repeat its mistakes.
const recv: RecvPacket = {
  type: PacketType.recv,
  flags: 7,
  setting: 0x8c,
  msgKey: 'k',
  fromUID: 'u2',
  channelId: 'u1',
  channelType: 2,
  expire: 60,
  clientMsgNo: 'm',
  messageId: '9007199254740993',
  messageSeq: 7,
  messageTime: 1700000000,
  topic: '你',
  payload: 'QQ==',
};
/**
 * The SEND case uses this packet as it is, and others override some of its fields. Setting 8 puts
 * the topic into the frame, so a case that decodes a frame without that bit must expect an empty
 * topic.
 */
const send: PacketFromClient = {
  type: PacketType.send,
  flags: 2,
  setting: 8,
  clientSeq: 5,
  clientMsgNo: 'm1',
  channelId: 'u1',
  channelType: 1,
  expire: 60,
  msgKey: 'k1',
  topic: 't',
  payload: 'QQ==',
};

/** The fields of a frame as hexadecimal strings. Text fields start with their length in two bytes. */
type FrameFields = Record<string, string>;
/**
 * Joins the values in the order in which they are written, so the fields of a frame must be listed
 * in wire order. The names are only labels. The spaces that separate a length from its text are
 * removed.
 */
const hexOfFields = (fields: FrameFields) => Object.values(fields).join('').replace(/\s/g, '');

/**
 * The length field counts the bytes after it. For example, the body of SENDACK has 8 + 4 + 4 + 1 =
 * 17 bytes, which is 0x11. The packet must contain what decoding returns, so fields that the frame
 * leaves out are listed with their defaults, such as `expire` 0 or `nodeId` '0'.
 */
const cases: [name: string, version: number, frame: FrameFields, packet: Packet][] = [
  [
    'CONNECT',
    4,
    {
      header: '10',
      length: '1c',
      version: '04',
      deviceFlag: '00',
      deviceID: '0003 643146',
      uid: '0002 7531',
      token: '0001 74',
      clientTimestamp: '0000018bcfe56800',
      clientKey: '0004 61325635',
    },
    {
      type: PacketType.connect,
      version: 4,
      deviceFlag: 0,
      deviceID: 'd1F',
      uid: 'u1',
      token: 't',
      clientTimestamp: 1700000000000,
      clientKey: 'a2V5',
    },
  ],
  [
    'CONNACK with the server version',
    4,
    {
      header: '21',
      length: '1c',
      serverVersion: '04',
      timeDifference: '0000000000000000',
      reasonCode: '01',
      serverKey: '0004 61325635',
      salt: '0002 7331',
      nodeId: '8000000000000003',
    },
    {
      type: PacketType.connack,
      serverVersion: 4,
      reasonCode: 1,
      serverKey: 'a2V5',
      salt: 's1',
      nodeId: '9223372036854775811',
    },
  ],
  [
    'CONNACK of an older server, without node id',
    4,
    {
      header: '21',
      length: '0e',
      serverVersion: '03',
      timeDifference: '0000000000000000',
      reasonCode: '01',
      serverKey: '0000',
      salt: '0000',
    },
    { type: PacketType.connack, serverVersion: 3, reasonCode: 1, serverKey: '', salt: '', nodeId: '0' },
  ],
  [
    'CONNACK that refuses the client, without server version',
    4,
    {
      header: '20',
      length: '15',
      timeDifference: '0000000000000000',
      reasonCode: '02',
      serverKey: '0000',
      salt: '0000',
      nodeId: '0000000000000000',
    },
    {
      type: PacketType.connack,
      serverVersion: undefined,
      reasonCode: 2,
      serverKey: '',
      salt: '',
      nodeId: '0',
    },
  ],
  [
    'SEND',
    4,
    {
      header: '32',
      length: '1d',
      setting: '08',
      clientSeq: '00000005',
      clientMsgNo: '0002 6d31',
      channelId: '0002 7531',
      channelType: '01',
      expire: '0000003c',
      msgKey: '0002 6b31',
      topic: '0001 74',
      payload: '51513d3d',
    },
    send,
  ],
  [
    'SEND of protocol version 2 with the stream bit, an empty stream number and no lifetime',
    2,
    {
      header: '32',
      length: '18',
      setting: '04',
      clientSeq: '00000005',
      clientMsgNo: '0002 6d31',
      streamNumber: '0000',
      channelId: '0002 7531',
      channelType: '01',
      msgKey: '0002 6b31',
      payload: '51513d3d',
    },
    { ...send, setting: 4, expire: 0, topic: '' },
  ],
  [
    'SENDACK with the highest ids',
    4,
    {
      header: '40',
      length: '11',
      messageId: 'ffffffffffffffff',
      clientSeq: 'ffffffff',
      messageSeq: '00000007',
      reasonCode: '01',
    },
    {
      type: PacketType.sendack,
      messageId: '18446744073709551615',
      clientSeq: 0xffffffff,
      messageSeq: 7,
      reasonCode: 1,
    },
  ],
  [
    'RECV with all flags and settings',
    4,
    {
      header: '57',
      length: '34',
      setting: '8c',
      msgKey: '0001 6b',
      fromUID: '0002 7532',
      channelId: '0002 7531',
      channelType: '02',
      expire: '0000003c',
      clientMsgNo: '0001 6d',
      streamNumber: '0000',
      streamSeq: '00000000',
      streamFlag: '00',
      messageId: '0020000000000001',
      messageSeq: '00000007',
      messageTime: '6553f100',
      topic: '0003 e4bda0',
      payload: '51513d3d',
    },
    recv,
  ],
  [
    'RECV of protocol version 2 without settings',
    2,
    {
      header: '50',
      length: '24',
      setting: '00',
      msgKey: '0001 6b',
      fromUID: '0002 7532',
      channelId: '0002 7531',
      channelType: '01',
      clientMsgNo: '0001 6d',
      messageId: '0000000000000009',
      messageSeq: '00000007',
      messageTime: '6553f100',
      payload: '51513d3d',
    },
    { ...recv, flags: 0, setting: 0, channelType: 1, expire: 0, messageId: '9', topic: '' },
  ],
  [
    'RECVACK',
    4,
    { header: '65', length: '0c', messageId: '0020000000000001', messageSeq: '00000007' },
    { type: PacketType.recvack, flags: 5, messageId: '9007199254740993', messageSeq: 7 },
  ],
  ['PING', 4, { header: '70' }, { type: PacketType.ping }],
  ['PONG', 4, { header: '80' }, { type: PacketType.pong }],
  [
    'DISCONNECT',
    4,
    { header: '90', length: '05', reasonCode: '02', reason: '0002 6f6b' },
    { type: PacketType.disconnect, reasonCode: 2, reason: 'ok' },
  ],
];

/**
 * Accepts the packets of both sides, so that one helper can decode the whole table. `decodePacket`
 * reads only `types`, so the choice of `oneByteType` doesn't affect these tests.
 */
const anySender = {
  types: new Set([...fromClient.types, ...fromServer.types]),
  oneByteType: PacketType.ping,
};
/**
 * With the default version 4, a RECV frame must include the `expire` field.
 */
const decode = (frame: FrameFields, version = 4) =>
  decodePacket<Packet>(bytes(hexOfFields(frame)), version, anySender);

describe('packet codec', () => {
  it.each(cases)('encodes and decodes %s', (_name, version, frame, packet) => {
    expect(hexOf(encodeFrame(packet, version))).toBe(hexOfFields(frame));
    // `toEqual` ignores undefined properties, so the refused CONNACK would also pass if
    // `serverVersion` were missing from the result.
    expect(decode(frame, version)).toEqual(packet);
  });

  it('ignores undefined bits in a packet’s header byte and setting byte', () => {
    const plain = {
      header: '52',
      length: '25',
      setting: '00',
      msgKey: '0001 6b',
      fromUID: '0002 7532',
      channelId: '0002 7531',
      channelType: '01',
      expire: '00000000',
      clientMsgNo: '0001 6d',
      messageId: '0000000000000009',
      messageSeq: '00000007',
      messageTime: '6553f100',
      payload: '51',
    };
    // The header 5a differs from 52 only in bit 3, which lies between the packet type and the
    // three flag bits. The setting 73 consists of bits that the codec drops. Bits 04 and 08
    // couldn't be used here, because they announce stream fields and a topic, which this frame
    // doesn't have.
    expect(decode({ ...plain, header: '5a', setting: '73' })).toEqual(decode(plain));
  });

  it('decodes the server’s PING packet, which has an extra length byte', () => {
    // The decoder returns as soon as it knows the type, so it doesn't read the second byte. This
    // frame can't be in the table, because the encoder writes PING as the single byte 70.
    expect(decodePacket(bytes('70 00'), 4, fromServer)).toEqual({ type: PacketType.ping });
  });

  it('preserves a byte order mark at the start of a string', () => {
    // The bytes ef bb bf are the byte order mark in UTF-8. `TextDecoder` removes it unless
    // `ignoreBOM` is set, and the reason would then be empty.
    const frame = { header: '90', length: '06', reasonCode: '01', reason: '0003 efbbbf' };
    expect(decode(frame)).toMatchObject({ reason: '\ufeff' });
  });

  // Each length field agrees with the bytes after it, so the faults are in the type or the body: a
  // SENDACK with three of the eight bytes of its id, a string that claims five bytes but has one,
  // and the byte ff, which never occurs in UTF-8.
  it.each<[string, FrameFields, string]>([
    [
      'a packet that only clients send',
      { header: '60', length: '0c', messageId: '0000000000000001', messageSeq: '00000001' },
      '不支持的协议包->6',
    ],
    [
      'a packet shorter than its fields',
      { header: '40', length: '03', messageId: '000000' },
      'Packet too short',
    ],
    [
      'a string longer than its packet',
      { header: '90', length: '04', reasonCode: '01', reason: '0005 61' },
      'Packet too short',
    ],
    [
      'text that isn’t UTF-8',
      { header: '90', length: '04', reasonCode: '01', reason: '0001 ff' },
      'Not UTF-8',
    ],
  ])('rejects %s', (_name, frame, message) => {
    // Uses `fromServer` instead of the helper above, which would accept the RECVACK frame.
    expect(() => decodePacket(bytes(hexOfFields(frame)), 4, fromServer)).toThrow(message);
  });

  it('limits the body of a packet to 2 MB', () => {
    const emptySend = { ...send, setting: 0, clientMsgNo: '', channelId: '', msgKey: '', payload: '' };
    // The body of the empty SEND has 1 + 4 + 2 + 2 + 1 + 4 + 2 = 16 bytes, so its length fits in
    // one byte. The longest payload is therefore 2097152 - 16 = 2097136 letters.
    const headerAndLengthBytes = 2;
    const otherFieldsBytes = encodeFrame(emptySend, 4).length - headerAndLengthBytes;
    const longest = 'A'.repeat(MAX_BODY_BYTES - otherFieldsBytes);
    const frame = encodeFrame({ ...emptySend, payload: longest }, 4);
    // 2097152 is 2 to the power of 21. Its three lowest groups of seven bits are zero and the
    // fourth is 1, which gives 80 80 80 01.
    const start = { header: '32', length: '80808001' };
    expect(hexOf(frame.subarray(0, 5))).toBe(hexOfFields(start));
    expect(() => encodeFrame({ ...emptySend, payload: `${longest}A` }, 4)).toThrow('Packet too large');
  });

  it('refuses to encode a string over 64 kB', () => {
    // The limit counts bytes, not characters: 21846 characters of three bytes each make 65538
    // bytes, and the maximum is 65535.
    const tooLong = '你'.repeat(Math.ceil(0x10000 / 3));
    expect(() => encodeFrame({ ...send, channelId: tooLong }, 4)).toThrow('String too long');
  });
});
