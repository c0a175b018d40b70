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
 * Encrypts a password before it is sent or stored. Fetches the server's key if none is stored or the stored
 * one is invalid. Resolves to undefined if the request fails. The user has then seen an error message.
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
 * Deletes the stored key, so that the next attempt fetches a new one. Call this when the server rejects a
 * password: it may have changed its key since the last login.
 */
export const forgetRsaPublicKey = (store: KeyValueStore) => store.remove('rsa_key');

const removeQuotes = (key: string) => key.replace(/["']/g, '');
