/*
 * Compares both directions with Node's `Buffer`, and checks that the decoder refuses text that
 * isn't canonical.
 */
import { describe, expect, it } from 'vitest';
import { fromBase64, toBase64 } from './base64';

describe('Base64', () => {
  it('encodes and decodes data exactly like Node.js', () => {
    for (let length = 0; length < 50; length++) {
      const data = Uint8Array.from({ length }, (_, i) => i * 89 + length);
      const text = Buffer.from(data).toString('base64');
      expect(toBase64(data)).toBe(text);
      expect(fromBase64(text)).toEqual(data);
    }
  });

  // 'QR==' and 'QUF=' have non-zero unused bits. 'Ā' has character code 256, just past the end of
  // the decoding table.
  const invalidTexts = ['QQ', 'QQ=', 'Q===', '=', 'QR==', 'QUF=', 'Q Q=', 'QQ-_', 'QQ==QQ==', 'QQĀA'];
  it.each(invalidTexts)('rejects the invalid text "%s"', (text) => {
    expect(() => fromBase64(text)).toThrow('Invalid Base64');
  });
});
