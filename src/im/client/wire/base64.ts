/*
 * Converts between bytes and padded Base64 text, in groups of three bytes and four digits. Both
 * directions use tables that are built once from the alphabet: one leads from a value to its
 * character code, the other back. Encoding produces ASCII bytes first, and a string only for
 * callers that want one. Decoding throws a `FormatError` if the text isn't canonical.
 */
import { FormatError } from './FormatError';

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const PADDING = 61; // '='
const DIGIT_CODES = Uint8Array.from(ALPHABET, (digit) => digit.charCodeAt(0));
/** The Base64 value of each character code, or -1 for characters that aren't in the alphabet. */
const DIGIT_VALUES = new Int8Array(256).fill(-1);
DIGIT_CODES.forEach((code, value) => {
  DIGIT_VALUES[code] = value;
});
const latin1 = new TextDecoder('latin1');

/** Returns Base64 as ASCII bytes, which callers can hash without converting a string. */
export function toBase64Bytes(bytes: Uint8Array): Uint8Array {
  const out = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
  let o = 0;
  for (let i = 0; i < bytes.length; i += 3) {
    const group = (bytes[i]! << 16) | ((bytes[i + 1] ?? 0) << 8) | (bytes[i + 2] ?? 0);
    out[o++] = DIGIT_CODES[group >> 18]!;
    out[o++] = DIGIT_CODES[(group >> 12) & 63]!;
    out[o++] = DIGIT_CODES[(group >> 6) & 63]!;
    out[o++] = DIGIT_CODES[group & 63]!;
  }
  const missing = (3 - (bytes.length % 3)) % 3;
  // The loop treats missing bytes as zeros, so their digits came out as 'A' and are replaced here.
  // The single byte 0x41 first gives 'QQAA', then 'QQ=='.
  out.fill(PADDING, out.length - missing);
  return out;
}

export function toBase64(bytes: Uint8Array): string {
  return latin1.decode(toBase64Bytes(bytes));
}

/** Accepts only canonical Base64: missing padding and non-zero unused bits are errors. */
export function fromBase64(text: string): Uint8Array {
  if (text.length % 4 !== 0) throw new FormatError('Invalid Base64 length');
  const padding = Number(text.endsWith('=')) + Number(text.endsWith('=='));
  const out = new Uint8Array((text.length / 4) * 3 - padding);
  const whole = padding > 0 ? text.length - 4 : text.length;
  let o = 0;
  for (let i = 0; i < whole; i += 4) {
    const group = groupAt(text, i);
    out[o++] = group >> 16;
    out[o++] = group >> 8;
    out[o++] = group;
  }
  if (padding > 0) {
    // The digit 'A' has the value 0, so 'QQ==' is decoded as 'QQAA', which is 0x410000. That gives
    // the byte 0x41, and the lower 16 bits must be zero.
    const group = groupAt(`${text.slice(whole, -padding)}AA`, 0);
    out[o++] = group >> 16;
    if (padding === 1) out[o++] = group >> 8;
    if (group & (padding === 1 ? 0xff : 0xffff)) throw new FormatError('Invalid Base64 ending');
  }
  return out;
}

/** Decodes four Base64 characters to 24 bits. */
function groupAt(text: string, at: number): number {
  const group =
    (digitAt(text, at) << 18) |
    (digitAt(text, at + 1) << 12) |
    (digitAt(text, at + 2) << 6) |
    digitAt(text, at + 3);
  // A single -1 makes the whole group negative, even after its shift.
  if (group < 0) throw new FormatError('Invalid Base64 digit');
  return group;
}

function digitAt(text: string, at: number): number {
  return DIGIT_VALUES[text.charCodeAt(at)] ?? -1;
}
