/*
 * Checks how `FrameSplitter` cuts a byte stream into frames. The tests push bytes written in hex,
 * then call `next` until it returns undefined or throws. They cover chunk borders, the one-byte
 * packets of each sender, and the limits of the length field.
 */
import { describe, expect, it } from 'vitest';
import { fromClient, fromServer, MAX_BODY_BYTES } from './codec';
import { FrameSplitter } from './FrameSplitter';
import { bytes, hexOf } from './testBytes';

const serverPing = '7000';
const pong = '80';
const disconnect = '90050200026f6b';
/**
 * The length byte 0x11 announces 17 bytes of body, so the frame has 19 bytes.
 */
const sendack = `4011${'ab'.repeat(17)}`;

/**
 * Converts each frame to hex at once, because the next `push` may reuse the frame's memory.
 */
function readFrames(splitter: Pick<FrameSplitter<never>, 'next'>): string[] {
  const frames: string[] = [];
  for (let frame = splitter.next(); frame; frame = splitter.next()) frames.push(hexOf(frame));
  return frames;
}

describe('FrameSplitter', () => {
  it('returns the same frames, however the data is split into chunks', () => {
    const expected = [pong, serverPing, disconnect, sendack, pong];
    const stream = bytes(expected.join(''));
    // The stream has 1 + 2 + 7 + 19 + 1 = 30 bytes, so the sizes range from single bytes to
    // everything in one chunk.
    for (let size = 1; size <= stream.length; size++) {
      const splitter = new FrameSplitter(fromServer);
      const frames: string[] = [];
      for (let at = 0; at < stream.length; at += size) {
        splitter.push(stream.slice(at, at + size));
        frames.push(...readFrames(splitter));
      }
      expect(frames, `chunks of ${size}`).toEqual(expected);
    }
  });

  it('separates the client’s one-byte PINGs from the next packet', () => {
    const splitter = new FrameSplitter(fromClient);
    const clientPing = '70';
    const recvack = '600100';
    splitter.push(bytes(`${clientPing} ${clientPing} ${recvack}`));
    expect(readFrames(splitter)).toEqual([clientPing, clientPing, recvack]);
  });

  it('separates the server’s two-byte PINGs from its one-byte PONGs', () => {
    const splitter = new FrameSplitter(fromServer);
    // From the server, 0x70 needs a length byte after it, so this byte must stay in the buffer.
    const startOfNextPing = '70';
    splitter.push(bytes(`${serverPing} ${pong} ${startOfNextPing}`));
    expect(readFrames(splitter)).toEqual([serverPing, pong]);
  });

  // The lowest seven bits of each length byte count, lowest group first: 81 80 80 01 is 1 + (1 <<
  // 21) = 2097153. The size is checked before the number of length bytes, so ff ff ff ff is too
  // large, while 80 80 80 80 adds up to 0 and fails only because a fifth byte would follow.
  it.each([
    ['the packet type 0', '0f', 'Invalid packet type'],
    ['the packet type 10', 'a0', 'Invalid packet type'],
    ['a length of 2 MB and one byte', '50 81808001', 'Packet too large'],
    ['the highest length in four bytes', '50 ffffffff', 'Packet too large'],
    ['a length of more than four bytes', '50 80808080', 'Invalid packet length'],
  ])('rejects a frame with %s', (_, start, error) => {
    const splitter = new FrameSplitter(fromServer);
    splitter.push(bytes(start));
    expect(() => splitter.next()).toThrow(error);
  });

  it.each([
    ['the packet type', '10'],
    ['the packet type and all flags', '9f'],
    ['the maximum length', '50 80808001'],
  ])('waits for the rest of a frame after %s', (_, start) => {
    const splitter = new FrameSplitter(fromServer);
    splitter.push(bytes(start));
    expect(splitter.next()).toBeUndefined();
  });

  it('assembles a frame of the maximum length from chunks of 16 bytes', () => {
    const splitter = new FrameSplitter(fromServer);
    // The values wrap around after 255, so the content repeats every 256 bytes.
    const body = new Uint8Array(MAX_BODY_BYTES).map((_, i) => i);
    const headerAndLength = bytes('50 80808001');
    splitter.push(headerAndLength);
    for (let at = 0; at < body.length; at += 16) splitter.push(body.slice(at, at + 16));
    // The returned frame includes its five bytes of header and length, which are skipped here.
    expect(Buffer.compare(splitter.next()!.subarray(headerAndLength.length), body)).toBe(0);
    expect(splitter.next()).toBeUndefined();
  });
});
