import { type ObservableMap, observable, runInAction } from 'mobx';
import type { TextStorage } from '@/device/storage/TextStorage';
import { isProtected, type KeyOf, type StoredKey, type StoredTypes } from './storedKeys';

/**
 * Settings, flags, the session's token: small values by key. All are read into memory once, so that reading is
 * immediate, also right after a write, and views follow what they read. Setters resolve when the phone has the value too,
 * or with false when it is full: then the value holds until the app ends.
 */
export class KeyValueStore {
  private constructor(
    private readonly values: ObservableMap<string, unknown>,
    private readonly plain: TextStorage,
    private readonly secret: TextStorage,
  ) {}

  static async load(plain: TextStorage, secret: TextStorage): Promise<KeyValueStore> {
    const plainTexts = await plain.readAll();
    // Old installations kept everything in the plain storage.
    for (const [key, text] of plainTexts) {
      if (!isProtected(key)) continue;
      await secret.write(key, text);
      await plain.remove(key);
    }
    const texts = new Map([...plainTexts, ...(await secret.readAll())]);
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

  /** A text that holds JSON. A damaged one is missing, too: whoever relies on it begins anew, and the app goes on. */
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
    await isTaken(this.storage(key).remove(key));
  }

  async removeExcept(survives: (key: string) => boolean): Promise<void> {
    const others = [...this.values.keys()].filter((key) => !survives(key));
    await Promise.all(others.map((key) => this.remove(key as StoredKey)));
  }

  /** All of its texts, to look for something in them. */
  get texts(): string {
    return JSON.stringify([...this.values.values()]);
  }

  private read<Value extends StoredTypes[keyof StoredTypes]>(key: string, missing: Value): Value {
    return (this.values.get(key) as Value | undefined) ?? missing;
  }

  private write(key: string, value: unknown): Promise<boolean> {
    runInAction(() => this.values.set(key, value));
    return isTaken(this.storage(key).write(key, JSON.stringify(value)));
  }

  private storage(key: string): TextStorage {
    return isProtected(key) ? this.secret : this.plain;
  }
}

/** False when the phone is full: then nothing can be removed, either. */
async function isTaken(change: Promise<void>): Promise<boolean> {
  try {
    await change;
    return true;
  } catch (error) {
    // Without any space left, a browser may call it unknown.
    if (!(error instanceof DOMException)) throw error;
    return false;
  }
}

/** A damaged value is a missing one: the app starts without it. */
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
