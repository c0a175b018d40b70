import { type ObservableMap, observable, runInAction } from 'mobx';
import type { TextStorage } from '@/device/storage/TextStorage';
import { isProtected, type KeyOf, type StoredKey, type StoredTypes } from './storedKeys';

/**
 * Stores small values by key, such as settings, flags and the session's token. All values
 * are read into memory once, so that reading is synchronous, and views re-render when a
 * value that they read changes. Setters resolve with false if the phone can't store the
 * value, usually because its storage is full. The value then lasts until the app is closed.
 */
export class KeyValueStore {
  private constructor(
    private readonly values: ObservableMap<string, unknown>,
    private readonly plain: TextStorage,
    private readonly secret: TextStorage,
  ) {}

  static async load(plain: TextStorage, secret: TextStorage): Promise<KeyValueStore> {
    const [plainTexts, secretTexts] = await Promise.all([plain.readAll(), secret.readAll()]);
    // Encrypts protected values that old versions of the app stored unencrypted. If the phone's storage is
    // full, they stay unencrypted until the next start.
    for (const [key, text] of plainTexts) {
      if (!isProtected(key)) continue;
      const isEncrypted = secretTexts.has(key) || (await hasSucceeded(secret.write(key, text)));
      if (isEncrypted) await hasSucceeded(plain.remove(key));
    }
    const texts = new Map([...plainTexts, ...secretTexts]);
    const values = observable.map([...texts].flatMap(readEntry), { deep: false });
    return new KeyValueStore(values, plain, secret);
  }

  has(key: StoredKey): boolean {
    return this.values.has(key);
  }

  getString(key: KeyOf<'string'>): string {
    return this.read(key, '');
  }

  getInt(key: KeyOf<'int'>): number {
    return this.read(key, 0);
  }

  getDouble(key: KeyOf<'double'>): number {
    return this.read(key, 0);
  }

  getBool(key: KeyOf<'bool'>): boolean {
    return this.read(key, false);
  }

  getStringList(key: KeyOf<'stringList'>): string[] {
    return [...this.read<string[]>(key, [])];
  }

  /** Parses a stored string as JSON. Returns `missing` if the string is missing or damaged. */
  readJson<Value>(key: KeyOf<'string'>, missing: Value): Value {
    return (parse(this.getString(key)) as Value | undefined) ?? missing;
  }

  setString(key: KeyOf<'string'>, value: string): Promise<boolean> {
    return this.write(key, value);
  }

  setInt(key: KeyOf<'int'>, value: number): Promise<boolean> {
    return this.write(key, value);
  }

  setDouble(key: KeyOf<'double'>, value: number): Promise<boolean> {
    return this.write(key, value);
  }

  setBool(key: KeyOf<'bool'>, value: boolean): Promise<boolean> {
    return this.write(key, value);
  }

  setStringList(key: KeyOf<'stringList'>, value: readonly string[]): Promise<boolean> {
    return this.write(key, [...value]);
  }

  async remove(key: StoredKey): Promise<void> {
    runInAction(() => this.values.delete(key));
    // An old version of the app may have stored a protected value unencrypted (see `load`).
    const storages = isProtected(key) ? [this.secret, this.plain] : [this.plain];
    await Promise.all(storages.map((storage) => hasSucceeded(storage.remove(key))));
  }

  async removeExcept(survives: (key: string) => boolean): Promise<void> {
    const others = [...this.values.keys()].filter((key) => !survives(key));
    await Promise.all(others.map((key) => this.remove(key as StoredKey)));
  }

  /** All values as one string, in which the caller searches for references to files. */
  get texts(): string {
    return JSON.stringify([...this.values.values()]);
  }

  private read<Value extends StoredTypes[keyof StoredTypes]>(key: string, missing: Value): Value {
    return (this.values.get(key) as Value | undefined) ?? missing;
  }

  private write(key: string, value: unknown): Promise<boolean> {
    runInAction(() => this.values.set(key, value));
    return hasSucceeded(this.storage(key).write(key, JSON.stringify(value)));
  }

  private storage(key: string): TextStorage {
    return isProtected(key) ? this.secret : this.plain;
  }
}

/**
 * Resolves with false if the phone's storage fails. When the storage is full, even removing a value fails.
 */
async function hasSucceeded(change: Promise<void>): Promise<boolean> {
  try {
    await change;
    return true;
  } catch (error) {
    const hasStorageFailed = error instanceof DOMException;
    if (hasStorageFailed) return false;
    throw error;
  }
}

/** Ignores damaged values, so that the app can start without them. */
function readEntry([key, text]: [string, string]): [string, unknown][] {
  const value = parse(text);
  return value === undefined ? [] : [[key, value]];
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
