import {
  constants,
  createPrivateKey,
  generateKeyPairSync,
  privateDecrypt,
  randomBytes,
  scrypt,
  timingSafeEqual,
} from 'node:crypto';
import { promisify } from 'node:util';
import type { Store } from '../storage/store';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

/**
 * Decrypts the passwords that the app sends. Phones store the public key and their
 * encrypted password for automatic logins, so the key pair must never change.
 */
export class Passwords {
  /** Base64 content of the public key's PEM block. */
  readonly publicKey: string;
  private readonly privateKey;

  constructor(store: Store) {
    const keys = store.collection<{ publicKey: string; privateKey: string }>('keys');
    const pair = keys.get('passwords') ?? keys.put('passwords', makeKeyPair());
    this.publicKey = pair.publicKey;
    this.privateKey = createPrivateKey(pair.privateKey);
  }

  /**
   * Decrypts a Base64 string, standard or URL-safe. Returns undefined if it wasn't encrypted with this key.
   */
  decrypt(ciphertext: string): string | undefined {
    try {
      // Node no longer removes PKCS #1 v1.5 padding, so it is removed below.
      const block = privateDecrypt(
        { key: this.privateKey, padding: constants.RSA_NO_PADDING },
        Buffer.from(ciphertext, 'base64'),
      );
      return withoutPadding(block)?.toString('utf8');
    } catch {
      return undefined;
    }
  }
}

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, 32);
  return `${salt.toString('base64')}:${hash.toString('base64')}`;
}

export async function verifyPassword(password: string, stored: string): Promise<boolean> {
  const [salt, hash] = stored.split(':').map((part) => Buffer.from(part, 'base64'));
  if (!salt || !hash?.length) return false;
  return timingSafeEqual(await derive(password, salt, hash.length), hash);
}

/** Removes the PKCS #1 v1.5 padding: the bytes 00 02, at least eight non-zero bytes, and 00. */
function withoutPadding(block: Buffer): Buffer | undefined {
  const end = block.indexOf(0, 2);
  return block[0] === 0 && block[1] === 2 && end >= 10 ? block.subarray(end + 1) : undefined;
}

function makeKeyPair() {
  const pair = generateKeyPairSync('rsa', { modulusLength: 2048 });
  return {
    publicKey: pair.publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    privateKey: pair.privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
  };
}
