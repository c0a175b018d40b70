import { expect, it } from 'vitest';
import { decodePacket, encodeFrame, fromServer } from './codec';
import { FormatError } from './FormatError';
import { FrameSplitter } from './FrameSplitter';
import { type PacketFromServer, PacketType } from './packets';

const FRAMES = 1_000_000;
const VERSION = 4;
/** Encoding a packet again takes long, so this happens only for some of them. */
const FRAMES_PER_ROUND_TRIP = 16;

/** A xorshift32 generator, so that a failure can be repeated with its seed. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) % below;
  };
}

const message = {
  type: PacketType.recv,
  flags: 2,
  setting: 0x0c,
  msgKey: '0b59bc83dd6e08fa67af5875f2ec00de',
  fromUID: 'u2',
  channelId: '你',
  channelType: 1,
  expire: 0,
  clientMsgNo: 'm1',
  messageId: '9007199254740993',
  messageSeq: 7,
  messageTime: 1700000000,
  topic: 't',
  payload: 'QQ==',
} as const;
const samples = (
  [
    message,
    { ...message, setting: 0 },
    { type: PacketType.connack, serverVersion: 4, reasonCode: 1, serverKey: 'QQ==', salt: 's', nodeId: '3' },
    { type: PacketType.sendack, messageId: '1', clientSeq: 2, messageSeq: 3, reasonCode: 1 },
    { type: PacketType.disconnect, reasonCode: 1, reason: 'bye' },
  ] satisfies PacketFromServer[]
).map((packet) => encodeFrame(packet, VERSION));

/** Returns random bytes, or a valid frame in which some bytes may be wrong or missing. */
function damagedFrame(random: (below: number) => number): Uint8Array {
  const isRandom = random(8) === 0;
  const frame = isRandom
    ? new Uint8Array(1 + random(64)).map(() => random(256))
    : samples[random(samples.length)]!.slice();
  for (let wrongBytes = random(3); wrongBytes > 0; wrongBytes--) frame[random(frame.length)] = random(256);
  const isCut = random(16) === 0;
  return isCut ? frame.slice(0, random(frame.length)) : frame;
}

const usedBytes = () => {
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
};

it('the packet decoder handles a million damaged frames without crashing or leaking memory', () => {
  const seed = Number(process.env.FUZZ_SEED) || Date.now() & 0x7fffffff || 1;
  console.log(`FUZZ_SEED=${seed}`);
  const random = randomFrom(seed);
  const usedBefore = usedBytes();
  let splitter = new FrameSplitter(fromServer);
  let decodedCount = 0;
  let rejectedCount = 0;

  for (let i = 0; i < FRAMES; i++) {
    // If the length field of a frame is damaged, the splitter may wait for megabytes of data before it
    // returns another frame. Replace the splitter often, so that the next frames are decoded. Keep it for a
    // tenth of the frames, so that it also assembles long frames.
    const mayFrameGetLong = i % 100_000 < 10_000;
    if (!mayFrameGetLong && random(8) === 0) splitter = new FrameSplitter(fromServer);
    splitter.push(damagedFrame(random));
    try {
      for (let frame = splitter.next(); frame; frame = splitter.next()) {
        const packet = decodePacket(frame, VERSION, fromServer);
        decodedCount++;
        if (i % FRAMES_PER_ROUND_TRIP === 0) {
          const again = decodePacket(encodeFrame(packet, VERSION), VERSION, fromServer);
          expect(again).toEqual(packet);
        }
      }
    } catch (error) {
      if (!(error instanceof FormatError)) throw error;
      rejectedCount++;
      splitter = new FrameSplitter(fromServer); // The client reconnects after an invalid frame.
    }
  }

  expect(decodedCount).toBeGreaterThan(FRAMES / 10);
  expect(rejectedCount).toBeGreaterThan(FRAMES / 10);
  expect(usedBytes() - usedBefore).toBeLessThan(200e6);
}, 300_000);
