import { UserLogin } from '@/api/client/user';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import { encryptRsa } from './encryptRsa';

/** Fetches the key that passwords are encrypted with and keeps it; undefined when the back end gives none. */
export async function fetchRsaPublicKey(store: KeyValueStore): Promise<string | undefined> {
  const key = (await UserLogin.getPublicKey())?.value;
  if (key) await store.setString('rsa_key', key);
  return key;
}

/**
 * A password as it may leave the phone and be stored on it. Undefined: there is no key, and the user has been told.
 * A stored key that can't be read is fetched anew.
 */
export async function encryptPasswordRsa(
  store: KeyValueStore,
  password: string,
): Promise<string | undefined> {
  const stored = store.getString('rsa_key');
  if (stored) {
    try {
      return await encryptRsa(withoutQuotes(stored), password);
    } catch {
      await forgetRsaPublicKey(store);
    }
  }
  const fresh = await fetchRsaPublicKey(store);
  return fresh && encryptRsa(withoutQuotes(fresh), password);
}

/**
 * After a refused password: the server may have a new key, under which every password would look wrong. The next
 * attempt asks for it.
 */
export const forgetRsaPublicKey = (store: KeyValueStore) => store.remove('rsa_key');

const withoutQuotes = (key: string) => key.replace(/["']/g, '');
