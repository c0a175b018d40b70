import { describe, expect, it } from 'vitest';
import { fromClient, fromServer } from './codec';
import { FrameSplitter } from './FrameSplitter';
import { bytes, hexOf } from './testBytes';

function readFrames(splitter: Pick<FrameSplitter<never>, 'next'>): string[] {
  const frames: string[] = [];
  for (let frame = splitter.next(); frame; frame = splitter.next()) frames.push(hexOf(frame));
  return frames;
}

describe('FrameSplitter', () => {
  it('returns the same frames for every chunk size', () => {
    const expected = ['80', '7000', '90050200026f6b', `4011${'ab'.repeat(17)}`, '80'];
    const stream = bytes(expected.join(''));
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

  it('reads a PING of the client as one byte', () => {
    const splitter = new FrameSplitter(fromClient);
    splitter.push(bytes('70 70 60 01 00'));
    expect(readFrames(splitter)).toEqual(['70', '70', '600100']);
  });

  it('reads a PING of the server as two bytes, and its PONG as one', () => {
    const splitter = new FrameSplitter(fromServer);
    splitter.push(bytes('70 00 80 70'));
    expect(readFrames(splitter)).toEqual(['7000', '80']);
  });

  it.each([
    ['0f', 'Invalid packet type'],
    ['a0', 'Invalid packet type'],
    ['50 81808001', 'Packet too large'],
    ['50 ffffffff', 'Packet too large'],
    ['50 80808080', 'Invalid packet length'],
  ])('rejects a frame that starts with the bytes %s: %s', (start, error) => {
    const splitter = new FrameSplitter(fromServer);
    splitter.push(bytes(start));
    expect(() => splitter.next()).toThrow(error);
  });

  it.each(['10', '9f', '50 80808001'])(
    'waits for the rest of a frame that starts with the bytes %s',
    (start) => {
      const splitter = new FrameSplitter(fromServer);
      splitter.push(bytes(start));
      expect(splitter.next()).toBeUndefined();
    },
  );

  it('assembles a frame of the maximum length from chunks of 16 bytes', () => {
    const splitter = new FrameSplitter(fromServer);
    const body = new Uint8Array(0x200000).map((_, i) => i);
    splitter.push(bytes('50 80808001'));
    for (let at = 0; at < body.length; at += 16) splitter.push(body.slice(at, at + 16));
    expect(Buffer.compare(splitter.next()!.subarray(5), body)).toBe(0);
    expect(splitter.next()).toBeUndefined();
  });
});
