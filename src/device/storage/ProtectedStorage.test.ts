/*
 * Tests `ProtectedStorage` on two in-memory tables, one for encrypted texts and one for the key.
 * Both are replaced before each test, so calling `open` again within a test acts as a restart or a
 * second window on the same data. Some tests change `values` directly to damage entries or lose
 * the key.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { MemoryTable } from './MemoryTable';
import { ProtectedStorage, type SealedText } from './ProtectedStorage';

describe('ProtectedStorage', () => {
  let texts: MemoryTable<SealedText>;
  let keys: MemoryTable<CryptoKey>;
  const open = () => ProtectedStorage.open(texts, keys);

  beforeEach(() => {
    texts = new MemoryTable();
    keys = new MemoryTable();
  });

  it('keeps the newest version of a text, even if an older version takes longer to encrypt', async () => {
    const storage = await open();
    // All four calls start without waiting for each other, so only the storage's own queue keeps
    // their order.
    await Promise.all([
      storage.write('token', 'x'.repeat(3_000_000)),
      storage.write('token', 'latest'),
      storage.write('password', 'secret'),
      storage.remove('password'),
    ]);
    expect(await storage.readAll()).toEqual(new Map([['token', 'latest']]));
  });

  it('returns the stored texts after a restart', async () => {
    await (await open()).write('token', '令牌');
    expect(await (await open()).readAll()).toEqual(new Map([['token', '令牌']]));
  });

  it('stores texts only in encrypted form', async () => {
    await (await open()).write('token', 'secret');
    expect(Buffer.from(texts.values.get('token')!.text).includes('secret')).toBe(false);
  });

  it('never reveals its encryption key to scripts', async () => {
    await open();
    expect(keys.values.get('master')).toMatchObject({ extractable: false });
  });

  it('ignores stored texts that were damaged or tampered with', async () => {
    const storage = await open();
    for (const key of ['whole', 'flipped', 'cut', 'moved']) await storage.write(key, key);
    const { values } = texts;
    // Flips one bit of the encrypted text in place, which the authentication in AES-GCM detects.
    new Uint8Array(values.get('flipped')!.text)[0]! ^= 1;
    // Three bytes can't even hold the 16-byte authentication tag.
    values.set('cut', { ...values.get('cut')!, text: new ArrayBuffer(3) });
    // The storage key is authenticated too, so an intact entry can't be decrypted under another
    // key.
    values.set('elsewhere', values.get('moved')!);
    values.delete('moved');
    values.set('foreign', 'plain' as unknown as SealedText);
    expect(await storage.readAll()).toEqual(new Map([['whole', 'whole']]));
  });

  it('can be read in both windows if two windows start the app for the first time at once', async () => {
    // Both calls may generate a key, but `add` accepts only the first, and both then read that one
    // back.
    const [storage, otherWindow] = await Promise.all([open(), open()]);
    await storage.write('token', 'secret');
    expect(await otherWindow.readAll()).toEqual(new Map([['token', 'secret']]));
  });

  it('can store new texts after the encryption key was lost', async () => {
    await (await open()).write('token', 'old');
    keys.values.clear();
    const storage = await open();
    expect(await storage.readAll()).toEqual(new Map());
    await storage.write('token', 'new');
    expect(await storage.readAll()).toEqual(new Map([['token', 'new']]));
  });

  it('still stores texts for the current session if the encryption key can’t be saved', async () => {
    // With nothing stored to read back, `open` falls back to the key it has just generated.
    keys.add = async () => {
      throw new DOMException('', 'QuotaExceededError');
    };
    const storage = await open();
    await storage.write('token', 'new');
    expect(await storage.readAll()).toEqual(new Map([['token', 'new']]));
  });
});
