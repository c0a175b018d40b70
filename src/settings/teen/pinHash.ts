/**
 * Hashes PINs for storage and verifies them by deriving the hash again with the stored salt.
 * Changing the iteration count or the hash length would make PINs that were stored earlier fail.
 */
const ITERATIONS = 100_000;
const SALT_BYTES = 16;
const HASH_BITS = 256;

/** Returns a random salt and the PIN's hash, separated by a colon. */
export async function hashPin(pin: string): Promise<string> {
  const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES));
  return `${toHex(salt)}:${await deriveHash(pin, salt)}`;
}

export async function matchesPinHash(pin: string, stored: string): Promise<boolean> {
  const [salt = '', hash] = stored.split(':');
  // Text without a colon leaves the hash undefined, so no PIN matches.
  return hash !== undefined && (await deriveHash(pin, fromHex(salt))) === hash;
}

async function deriveHash(pin: string, salt: Uint8Array<ArrayBuffer>): Promise<string> {
  const key = await crypto.subtle.importKey('raw', new TextEncoder().encode(pin), 'PBKDF2', false, [
    'deriveBits',
  ]);
  const algorithm = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: ITERATIONS };
  return toHex(new Uint8Array(await crypto.subtle.deriveBits(algorithm, key, HASH_BITS)));
}

const fromHex = (hex: string) => Uint8Array.from(hex.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16));

/**
 * The padding keeps two digits per byte: 10 has to become "0a", because fromHex reads pairs.
 */
const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
