import { describe, expect, it } from 'vitest';
import { fromClient, fromServer } from './codec';
import { FrameSplitter } from './FrameSplitter';
import { bytes, hexOf } from './testBytes';

function frames(splitter: Pick<FrameSplitter<never>, 'next'>): string[] {
  const cut: string[] = [];
  for (let frame = splitter.next(); frame; frame = splitter.next()) cut.push(hexOf(frame));
  return cut;
}

describe('FrameSplitter', () => {
  it('gives the same frames wherever the network cuts the stream', () => {
    const expected = ['80', '7000', '90050200026f6b', `4011${'ab'.repeat(17)}`, '80'];
    const stream = bytes(expected.join(''));
    for (let size = 1; size <= stream.length; size++) {
      const splitter = new FrameSplitter(fromServer);
      const cut: string[] = [];
      for (let at = 0; at < stream.length; at += size) {
        splitter.push(stream.slice(at, at + size));
        cut.push(...frames(splitter));
      }
      expect(cut, `chunks of ${size}`).toEqual(expected);
    }
  });

  it('takes a client PING as one byte and a server PING with its length', () => {
    const client = new FrameSplitter(fromClient);
    client.push(bytes('70 70 60 01 00'));
    expect(frames(client)).toEqual(['70', '70', '600100']);
    const server = new FrameSplitter(fromServer);
    server.push(bytes('70 00 80 70'));
    expect(frames(server)).toEqual(['7000', '80']);
  });

  it.each([
    ['0f', 'Invalid packet type'],
    ['a0', 'Invalid packet type'],
    ['10', undefined],
    ['9f', undefined],
    ['50 80808001', undefined],
    ['50 81808001', 'Packet too large'],
    ['50 ffffffff', 'Packet too large'],
    ['50 80808080', 'Invalid packet length'],
  ])('%s: %s', (start, error) => {
    const splitter = new FrameSplitter(fromServer);
    splitter.push(bytes(start));
    if (error) expect(() => splitter.next()).toThrow(error);
    else expect(splitter.next()).toBeUndefined();
  });

  it('joins the longest frame from tiny chunks without copying it each time', () => {
    const splitter = new FrameSplitter(fromServer);
    const body = new Uint8Array(0x200000).map((_, i) => i);
    splitter.push(bytes('50 80808001'));
    for (let at = 0; at < body.length; at += 16) splitter.push(body.slice(at, at + 16));
    expect(Buffer.compare(splitter.next()!.subarray(5), body)).toBe(0);
    expect(splitter.next()).toBeUndefined();
  });
});
