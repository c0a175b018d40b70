import type { Table } from './Table';
import type { TextStorage } from './TextStorage';

/** An encrypted text. */
export interface SealedText {
  nonce: Uint8Array<ArrayBuffer>;
  text: ArrayBuffer;
}

const MASTER = 'master';

/**
 * Keeps texts encrypted at rest, under a key that never leaves the browser's own key store. An entry that was
 * damaged, or belongs to a lost key, counts as missing.
 */
export class ProtectedStorage implements TextStorage {
  /** Encrypting takes a moment: without a queue, writes race, and an older text could come last. */
  private lastChange: Promise<unknown> = Promise.resolve();

  private constructor(
    private readonly texts: Table<SealedText>,
    private readonly master: CryptoKey,
  ) {}

  static async open(texts: Table<SealedText>, keys: Table<CryptoKey>): Promise<ProtectedStorage> {
    let master = await keys.read(MASTER);
    if (!master) {
      master = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
        'encrypt',
        'decrypt',
      ]);
      // On a full phone it is lost with the end of the app, and so is what would lie under it.
      await keys.write(new Map([[MASTER, master]])).catch(() => {});
    }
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

/** The name is sealed along with the text: an entry moved under another name doesn't open. */
const cipher = (key: string, iv: BufferSource): AesGcmParams => ({
  name: 'AES-GCM',
  iv,
  additionalData: encode(key),
});

const encode = (text: string) => new TextEncoder().encode(text);
