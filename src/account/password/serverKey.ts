import { UserLogin } from '@/api/client/user';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import { encryptRsa } from './encryptRsa';

/** Fetches and stores the server's public key for passwords. Resolves to undefined if the request fails. */
export async function fetchRsaPublicKey(store: KeyValueStore): Promise<string | undefined> {
  const key = (await UserLogin.getPublicKey())?.value;
  if (key) await store.setString('rsa_key', key);
  return key;
}

/**
 * Encrypts a password before it is sent or stored. Fetches the server's key if the stored key is missing or
 * invalid. If that request fails, the API client shows an error, and the result is undefined.
 */
export async function encryptPasswordRsa(
  store: KeyValueStore,
  password: string,
): Promise<string | undefined> {
  const stored = store.getString('rsa_key');
  if (stored) {
    try {
      return await encryptRsa(removeQuotes(stored), password);
    } catch {
      await forgetRsaPublicKey(store);
    }
  }
  const fresh = await fetchRsaPublicKey(store);
  return fresh && encryptRsa(removeQuotes(fresh), password);
}

/**
 * Makes the next attempt fetch a new key. Call this when the server rejects a password, because the server
 * may have changed its key.
 */
export const forgetRsaPublicKey = (store: KeyValueStore) => store.remove('rsa_key');

const removeQuotes = (key: string) => key.replace(/["']/g, '');
