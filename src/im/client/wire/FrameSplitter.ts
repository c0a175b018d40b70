import { MAX_BODY_BYTES, type Sender } from './codec';
import { FormatError } from './FormatError';
import { type Packet, PacketType } from './packets';

const MAX_LENGTH_BYTES = 4;
const EMPTY = new Uint8Array(0);

/** Extracts frames from the received byte stream. A chunk may end in the middle of a frame. */
export class FrameSplitter<P extends Packet> {
  private buffer: Uint8Array = EMPTY;
  private start = 0;
  private end = 0;

  constructor(private readonly sender: Sender<P>) {}

  /**
   * Adds a chunk of the stream, and takes ownership of its memory. Frames that `next` returned earlier become
   * invalid, because their memory is reused.
   */
  push(chunk: Uint8Array): void {
    const pending = this.end - this.start;
    if (pending === 0) {
      this.buffer = chunk;
      this.start = 0;
      this.end = chunk.length;
      return;
    }
    this.makeRoom(pending, chunk.length);
    this.buffer.set(chunk, this.end);
    this.end += chunk.length;
  }

  /** Returns the next frame, or undefined if the frame is still incomplete. */
  next(): Uint8Array | undefined {
    const length = this.frameLength();
    if (length === undefined || this.end - this.start < length) return undefined;
    const frame = this.buffer.subarray(this.start, this.start + length);
    this.start += length;
    return frame;
  }

  private frameLength(): number | undefined {
    if (this.start === this.end) return undefined;
    const type = this.buffer[this.start]! >> 4;
    if (type < PacketType.connect || type > PacketType.disconnect)
      throw new FormatError('Invalid packet type');
    if (type === this.sender.oneByteType) return 1;
    let body = 0;
    for (let i = 0; this.start + 1 + i < this.end; i++) {
      const byte = this.buffer[this.start + 1 + i]!;
      body += (byte & 0x7f) << (7 * i);
      if (body > MAX_BODY_BYTES) throw new FormatError('Packet too large');
      if (byte < 0x80) return 1 + (i + 1) + body;
      if (i + 1 === MAX_LENGTH_BYTES) throw new FormatError('Invalid packet length');
    }
    return undefined;
  }

  /** Doubles a full buffer, so that a long frame in many small chunks is copied only a few times. */
  private makeRoom(pending: number, added: number): void {
    if (this.end + added <= this.buffer.length) return;
    const grown = new Uint8Array(2 * (pending + added));
    grown.set(this.buffer.subarray(this.start, this.end));
    this.buffer = grown;
    this.start = 0;
    this.end = pending;
  }
}
