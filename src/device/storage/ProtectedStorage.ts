import type { Table } from './Table';
import type { TextStorage } from './TextStorage';

export interface SealedText {
  nonce: Uint8Array<ArrayBuffer>;
  text: ArrayBuffer;
}

const MASTER = 'master';

/**
 * Stores strings in encrypted form. Scripts can't read the encryption key. Entries that can't be decrypted,
 * because they are damaged or their key is lost, count as missing.
 */
export class ProtectedStorage implements TextStorage {
  /**
   * Each change waits for the previous one. Otherwise, an older value could overwrite a newer one, because
   * encryption takes time.
   */
  private lastChange: Promise<unknown> = Promise.resolve();

  private constructor(
    private readonly texts: Table<SealedText>,
    private readonly master: CryptoKey,
  ) {}

  static async open(texts: Table<SealedText>, keys: Table<CryptoKey>): Promise<ProtectedStorage> {
    const master = (await keys.read(MASTER)) ?? (await createMaster(keys));
    return new ProtectedStorage(texts, master);
  }

  async readAll(): Promise<Map<string, string>> {
    const texts = new Map<string, string>();
    const unseal = async ([key, sealed]: [string, SealedText]) => {
      const text = await this.unseal(key, sealed).catch(() => undefined);
      if (text !== undefined) texts.set(key, text);
    };
    await Promise.all([...(await this.texts.readAll())].map(unseal));
    return texts;
  }

  write(key: string, text: string): Promise<void> {
    return this.inOrder(async () => this.texts.write(new Map([[key, await this.seal(key, text)]])));
  }

  remove(key: string): Promise<void> {
    return this.inOrder(() => this.texts.remove([key]));
  }

  private inOrder(change: () => Promise<void>): Promise<void> {
    const done = this.lastChange.then(change);
    this.lastChange = done.catch(() => {});
    return done;
  }

  private async seal(key: string, text: string): Promise<SealedText> {
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    return { nonce, text: await crypto.subtle.encrypt(cipher(key, nonce), this.master, encode(text)) };
  }

  private async unseal(key: string, { nonce, text }: SealedText): Promise<string> {
    return new TextDecoder().decode(await crypto.subtle.decrypt(cipher(key, nonce), this.master, text));
  }
}

/** Creates and stores the encryption key. If another window has stored one in the meantime, returns that key. */
async function createMaster(keys: Table<CryptoKey>): Promise<CryptoKey> {
  const master = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // If the storage is full, the key and all encrypted values are lost when the app is closed.
  await keys.add(MASTER, master).catch(() => {});
  return (await keys.read(MASTER)) ?? master;
}

/** Ties the encrypted text to its storage key. Under any other key, the text can't be decrypted. */
const cipher = (key: string, iv: BufferSource): AesGcmParams => ({
  name: 'AES-GCM',
  iv,
  additionalData: encode(key),
});

const encode = (text: string) => new TextEncoder().encode(text);
