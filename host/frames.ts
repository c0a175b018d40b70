import type { IncomingHttpHeaders } from 'node:http2';
import { gunzipSync } from 'node:zlib';

/**
 * Each message has a header: one byte of flags and four bytes for the length. In gRPC-Web, trailers have the
 * same header.
 */
const HEADER_BYTES = 5;
const COMPRESSED = 0x01;
const TRAILERS = 0x80;

/** Decompresses messages, because gRPC-Web clients can't. */
export function* decompressFrames(body: Buffer): Generator<Buffer> {
  for (let start = 0; start < body.length; ) {
    const contentStart = start + HEADER_BYTES;
    const end =
      contentStart <= body.length ? contentStart + body.readUInt32BE(start + 1) : Number.POSITIVE_INFINITY;
    if (end > body.length) throw new Error('The reply is damaged');
    const isCompressed = body[start] === COMPRESSED;
    yield isCompressed ? frame(0, gunzipSync(body.subarray(contentStart, end))) : body.subarray(start, end);
    start = end;
  }
}

export function trailerFrame(trailers: IncomingHttpHeaders): Buffer {
  const lines = Object.entries(trailers)
    .filter(([name]) => !name.startsWith(':'))
    .map(([name, value]) => `${name}: ${value}\r\n`);
  return frame(TRAILERS, Buffer.from(lines.join('')));
}

function frame(flags: number, content: Buffer): Buffer {
  const head = Buffer.alloc(HEADER_BYTES);
  head.writeUInt8(flags);
  head.writeUInt32BE(content.length, 1);
  return Buffer.concat([head, content]);
}
