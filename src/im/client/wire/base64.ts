import { FormatError } from './FormatError';

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const FILL = 61; // '='
const DIGIT_CODES = Uint8Array.from(ALPHABET, (digit) => digit.charCodeAt(0));
const NOT_A_DIGIT = 64;
const DIGIT_VALUES = new Uint8Array(256).fill(NOT_A_DIGIT);
DIGIT_CODES.forEach((code, value) => {
  DIGIT_VALUES[code] = value;
});

/** Base64 as ASCII bytes, the form in which most of it is hashed or sent on. */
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
  out.fill(FILL, out.length - missing);
  return out;
}

export function toBase64(bytes: Uint8Array): string {
  return textOfBytes(toBase64Bytes(bytes));
}

/** Reads strictly: every byte sequence has exactly one text that is accepted for it. */
export function fromBase64(text: string): Uint8Array {
  const fill = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0;
  const digits = text.length - fill;
  if (text.length % 4 !== 0) throw new FormatError('Invalid Base64 length');
  const out = new Uint8Array((text.length / 4) * 3 - fill);
  let o = 0;
  let group = 0;
  for (let i = 0; i < digits; i++) {
    const code = text.charCodeAt(i);
    const value = code < 256 ? DIGIT_VALUES[code]! : NOT_A_DIGIT;
    if (value === NOT_A_DIGIT) throw new FormatError('Invalid Base64 digit');
    group = (group << 6) | value;
    if ((i & 3) === 3) {
      out[o++] = group >> 16;
      out[o++] = group >> 8;
      out[o++] = group;
      group = 0;
    }
  }
  if (fill === 1) {
    out[o++] = group >> 10;
    out[o++] = group >> 2;
  } else if (fill === 2) {
    out[o++] = group >> 4;
  }
  if (fill > 0 && (group & (fill === 1 ? 3 : 15)) !== 0) throw new FormatError('Invalid Base64 ending');
  return out;
}

/** Each byte as the character with its code. */
export function textOfBytes(bytes: Uint8Array): string {
  const step = 8192; // an argument list has a limit
  if (bytes.length <= step) return String.fromCharCode.apply(null, bytes as unknown as number[]);
  let text = '';
  for (let i = 0; i < bytes.length; i += step) {
    text += String.fromCharCode.apply(null, bytes.subarray(i, i + step) as unknown as number[]);
  }
  return text;
}
