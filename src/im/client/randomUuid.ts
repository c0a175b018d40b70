import { bytesToHex } from '@noble/hashes/utils.js';
import type { ImPorts } from './ports';

/** A random UUID (version 4) as 32 lower-case hexadecimal digits. */
export function randomUuid(randomBytes: ImPorts['randomBytes']): string {
  const bytes = randomBytes(16);
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  return bytesToHex(bytes);
}
