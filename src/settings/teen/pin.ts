/**
 * Turns a PIN into a salted PBKDF2 hash and checks a PIN against such a hash. Both repeat the same
 * derivation, so a hash only matches while the iteration count stays the same.
 */
const ITERATIONS = 100_000;

/** Returns a random salt and the PIN's hash, separated by a colon. */
export async function hashPin(pin: string): Promise<string> {
  const salt = crypto.getRandomValues(new Uint8Array(16));
  return `${toHex(salt)}:${await deriveHash(pin, salt)}`;
}

export async function matchesPinHash(pin: string, stored: string): Promise<boolean> {
  const [salt = '', hash] = stored.split(':');
  // Reads two hex digits per byte; "0aff" becomes 10 and 255. Without any pairs, match returns
  // null and the array stays empty.
  const bytes = Uint8Array.from(salt.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
  return hash !== undefined && (await deriveHash(pin, bytes)) === hash;
}

async function deriveHash(pin: string, salt: Uint8Array<ArrayBuffer>): Promise<string> {
  const key = await crypto.subtle.importKey('raw', new TextEncoder().encode(pin), 'PBKDF2', false, [
    'deriveBits',
  ]);
  const rules = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: ITERATIONS };
  return toHex(new Uint8Array(await crypto.subtle.deriveBits(rules, key, 256)));
}

const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
