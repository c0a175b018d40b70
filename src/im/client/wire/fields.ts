import { FormatError } from './FormatError';

const MAX_STRING_BYTES = 0xffff;

/** The upper 32 bits of `Number.MAX_SAFE_INTEGER`. */
const MAX_SAFE_HIGH_WORD = 0x1fffff;

/** This bit is set in all bytes of a varint except the last one. */
const HAS_NEXT_BYTE = 0x80;
const MAX_VARINT_BYTES = 4;
/** The type byte and the length of the body. */
const MAX_HEADER_BYTES = 1 + MAX_VARINT_BYTES;

const utf8 = new TextEncoder();
const strictUtf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

/** Writes the fields of one packet. Integers are big-endian. */
export class PacketWriter {
  private bytes = new Uint8Array(256);
  private view = new DataView(this.bytes.buffer);
  private end = MAX_HEADER_BYTES;

  uint8(value: number): void {
    this.reserve(1);
    this.view.setUint8(this.end, value);
    this.end += 1;
  }

  uint32(value: number): void {
    this.reserve(4);
    this.view.setUint32(this.end, value);
    this.end += 4;
  }

  uint64(value: string | number): void {
    this.reserve(8);
    this.view.setBigUint64(this.end, BigInt(value));
    this.end += 8;
  }

  string(text: string): void {
    this.reserve(2 + text.length * 3);
    const { written } = utf8.encodeInto(text, this.bytes.subarray(this.end + 2));
    if (written > MAX_STRING_BYTES) throw new FormatError('String too long');
    this.view.setUint16(this.end, written);
    this.end += 2 + written;
  }

  /**
   * Writes the payload, which is always the last field. Its length isn't written, because the payload ends
   * where the frame ends.
   */
  payload(text: string): void {
    this.reserve(text.length * 3);
    this.end += utf8.encodeInto(text, this.bytes.subarray(this.end)).written;
  }

  /** Returns the written fields as a frame: the header byte, the length of the body, and the body. */
  frame(header: number, maxBodyBytes: number): Uint8Array {
    const length = this.end - MAX_HEADER_BYTES;
    if (length > maxBodyBytes) throw new FormatError('Packet too large');
    const prefix = [header, ...encodeVarint(length)];
    const start = MAX_HEADER_BYTES - prefix.length;
    this.bytes.set(prefix, start);
    return this.bytes.subarray(start, this.end);
  }

  private reserve(count: number): void {
    if (this.end + count <= this.bytes.length) return;
    const grown = new Uint8Array(Math.max(this.bytes.length * 2, this.end + count));
    grown.set(this.bytes.subarray(0, this.end));
    this.bytes = grown;
    this.view = new DataView(grown.buffer);
  }
}

/** Encodes seven bits per byte, lowest bits first. The value 0 is encoded as no bytes at all. */
function encodeVarint(value: number): number[] {
  const bytes: number[] = [];
  let rest = value;
  while (rest > 0) {
    const lowBits = rest & 0x7f;
    rest >>= 7;
    bytes.push(rest > 0 ? lowBits | HAS_NEXT_BYTE : lowBits);
  }
  return bytes;
}

function decode(bytes: Uint8Array): string {
  try {
    return strictUtf8.decode(bytes);
  } catch {
    throw new FormatError('Not UTF-8');
  }
}

/** Reads the fields of one frame. Throws a `FormatError` if the frame is too short. */
export class PacketReader {
  private readonly view: DataView;
  private position = 0;

  constructor(private readonly bytes: Uint8Array) {
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }

  uint8(): number {
    return this.view.getUint8(this.advance(1));
  }

  uint32(): number {
    return this.view.getUint32(this.advance(4));
  }

  /** Returns a decimal string, because a JavaScript number can't hold every 64-bit integer. */
  uint64(): string {
    const at = this.advance(8);
    const high = this.view.getUint32(at);
    if (high > MAX_SAFE_HIGH_WORD) return String(this.view.getBigUint64(at));
    return String(high * 0x1_0000_0000 + this.view.getUint32(at + 4));
  }

  string(): string {
    const length = this.view.getUint16(this.advance(2));
    const at = this.advance(length);
    return decode(this.bytes.subarray(at, at + length));
  }

  payload(): string {
    return decode(this.bytes.subarray(this.position));
  }

  skipVarint(): void {
    for (let count = 1; count <= MAX_VARINT_BYTES; count++) {
      const isLast = (this.uint8() & HAS_NEXT_BYTE) === 0;
      if (isLast) return;
    }
  }

  private advance(count: number): number {
    const at = this.position;
    if (at + count > this.bytes.length) throw new FormatError('Packet too short');
    this.position = at + count;
    return at;
  }
}
