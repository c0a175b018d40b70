/**
 * Encrypts with RSA and PKCS #1 v1.5 padding, which the Web Crypto API doesn't support. The key is the Base64
 * body of a PEM public key, and the result is URL-safe Base64.
 */
export async function encryptRsa(publicKey: string, text: string): Promise<string> {
  const { modulus, exponent } = await readPublicKey(publicKey);
  /** The length of the key and of the result, in bytes. */
  const size = Math.ceil(modulus.toString(16).length / 2);
  const paddedText = pad(new TextEncoder().encode(text), size);
  const cipher = modPow(toNumber(paddedText), exponent, modulus);
  return btoa(String.fromCharCode(...toBytes(cipher, size)))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');
}

async function readPublicKey(text: string): Promise<{ modulus: bigint; exponent: bigint }> {
  const algorithm = { name: 'RSA-OAEP', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey('spki', fromBase64(text), algorithm, true, ['encrypt']);
  const { n = '', e = '' } = await crypto.subtle.exportKey('jwk', key);
  return { modulus: toNumber(fromBase64(n)), exponent: toNumber(fromBase64(e)) };
}

/** The padded block consists of 00 02, random bytes other than 00, another 00, and the message. */
function pad(message: Uint8Array, size: number): Uint8Array {
  const paddingLength = size - message.length - 3;
  if (paddingLength < 8) throw new Error('The text is too long for this key');
  const block = new Uint8Array(size);
  block[1] = 2;
  for (let index = 2; index < 2 + paddingLength; ) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
    if (byte !== 0) block[index++] = byte;
  }
  block.set(message, size - message.length);
  return block;
}

function modPow(base: bigint, exponent: bigint, modulus: bigint): bigint {
  let result = 1n;
  for (let power = base, rest = exponent; rest > 0n; rest >>= 1n) {
    if (rest & 1n) result = (result * power) % modulus;
    power = (power * power) % modulus;
  }
  return result;
}

const fromBase64 = (text: string) =>
  Uint8Array.from(atob(text.replaceAll('-', '+').replaceAll('_', '/')), (character) =>
    character.charCodeAt(0),
  );

function toBytes(number: bigint, size: number): Uint8Array {
  const hexDigits = number.toString(16).padStart(2 * size, '0');
  return Uint8Array.from({ length: size }, (_, index) =>
    Number.parseInt(hexDigits.slice(2 * index, 2 * index + 2), 16),
  );
}

const toNumber = (bytes: Uint8Array) =>
  BigInt(`0x${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`);
