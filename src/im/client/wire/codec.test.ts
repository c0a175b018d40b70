import { describe, expect, it } from 'vitest';
import { decodePacket, encodeFrame, fromClient, fromServer, MAX_BODY_BYTES } from './codec';
import { type Packet, type PacketFromClient, PacketType, type RecvPacket } from './packets';
import { bytes, hexOf } from './testBytes';

// The tests compare with frames written by hand, because the simulated server uses the same codec and would
// repeat its mistakes. Spaces separate the fields.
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
const zeros = '00000000 00000000';
const cases: [name: string, version: number, frame: string, packet: Packet][] = [
  [
    'CONNECT',
    4,
    '10 1c  04 00 0003643146 00027531 000174 0000018bcfe56800 000461325635',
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
    `21 1c  04 ${zeros} 01 000461325635 00027331 8000000000000003`,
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
    `21 0e  03 ${zeros} 01 0000 0000`,
    { type: PacketType.connack, serverVersion: 3, reasonCode: 1, serverKey: '', salt: '', nodeId: '0' },
  ],
  [
    'CONNACK that refuses the client, without server version',
    4,
    `20 15  ${zeros} 02 0000 0000 ${zeros}`,
    {
      type: PacketType.connack,
      serverVersion: undefined,
      reasonCode: 2,
      serverKey: '',
      salt: '',
      nodeId: '0',
    },
  ],
  ['SEND', 4, '32 1d  08 00000005 00026d31 00027531 01 0000003c 00026b31 000174 51513d3d', send],
  [
    'SEND of protocol version 2 with the stream bit, an empty stream number and no lifetime',
    2,
    '32 18  04 00000005 00026d31 0000 00027531 01 00026b31 51513d3d',
    { ...send, setting: 4, expire: 0, topic: '' },
  ],
  [
    'SENDACK with the highest ids',
    4,
    '40 11  ffffffffffffffff ffffffff 00000007 01',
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
    `57 34  8c 00016b 00027532 00027531 02 0000003c 00016d 0000 00000000 00
     0020000000000001 00000007 6553f100 0003e4bda0 51513d3d`,
    recv,
  ],
  [
    'RECV of protocol version 2 without settings',
    2,
    '50 24  00 00016b 00027532 00027531 01 00016d 0000000000000009 00000007 6553f100 51513d3d',
    { ...recv, flags: 0, setting: 0, channelType: 1, expire: 0, messageId: '9', topic: '' },
  ],
  [
    'RECVACK',
    4,
    '65 0c  0020000000000001 00000007',
    { type: PacketType.recvack, flags: 5, messageId: '9007199254740993', messageSeq: 7 },
  ],
  ['PING', 4, '70', { type: PacketType.ping }],
  ['PONG', 4, '80', { type: PacketType.pong }],
  ['DISCONNECT', 4, '90 05  02 00026f6b', { type: PacketType.disconnect, reasonCode: 2, reason: 'ok' }],
];

const anySender = {
  types: new Set([...fromClient.types, ...fromServer.types]),
  oneByteType: PacketType.ping,
};
const decode = (frame: string, version = 4) => decodePacket<Packet>(bytes(frame), version, anySender);

describe('packet codec', () => {
  it.each(cases)('encodes and decodes %s', (_name, version, frame, packet) => {
    expect(hexOf(encodeFrame(packet, version))).toBe(frame.replace(/\s/g, ''));
    expect(decode(frame, version)).toEqual(packet);
  });

  it('ignores undefined bits in the header and the setting', () => {
    const plain = '00 00016b 00027532 00027531 01 00000000 00016d 0000000000000009 00000007 6553f100 51';
    expect(decode(`5a 25 ${plain.replace('00', '73')}`)).toEqual(decode(`52 25 ${plain}`));
  });

  it('decodes a PING of the server, which includes a length byte', () => {
    expect(decodePacket(bytes('70 00'), 4, fromServer)).toEqual({ type: PacketType.ping });
  });

  it('preserves a byte order mark at the start of a string', () => {
    expect(decode('90 06 01 0003 efbbbf')).toMatchObject({ reason: '\ufeff' });
  });

  it.each([
    ['a packet that only clients send', '60 0c 0000000000000001 00000001', '不支持的协议包->6'],
    ['a packet shorter than its fields', '40 03 000000', 'Packet too short'],
    ['a string longer than its packet', '90 04 01 0005 61', 'Packet too short'],
    ['text that is not UTF-8', '90 04 01 0001 ff', /UTF-8/],
  ])('rejects %s', (_name, frame, message) => {
    expect(() => decodePacket(bytes(frame), 4, fromServer)).toThrow(message);
  });

  it('encodes a body of up to 2 MB', () => {
    const emptySend = { ...send, setting: 0, clientMsgNo: '', channelId: '', msgKey: '', payload: '' };
    const otherFields = encodeFrame(emptySend, 4).length - '3210'.length / 2;
    const longest = 'A'.repeat(MAX_BODY_BYTES - otherFields);
    const frame = encodeFrame({ ...emptySend, payload: longest }, 4);
    expect(hexOf(frame.subarray(0, 5))).toBe('3280808001');
    expect(() => encodeFrame({ ...emptySend, payload: `${longest}A` }, 4)).toThrow('Packet too large');
  });

  it('refuses to encode a string over 64 kB', () => {
    const tooLong = '你'.repeat(Math.ceil(0x10000 / 3));
    expect(() => encodeFrame({ ...send, channelId: tooLong }, 4)).toThrow('String too long');
  });
});
