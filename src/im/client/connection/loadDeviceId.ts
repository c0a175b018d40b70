import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { ImPorts } from '../ports';
import { randomUuid } from '../randomUuid';

/**
 * Returns the id by which the server recognizes this phone. Each account gets a different id, derived from a
 * random number that stays on the phone after a logout.
 */
export async function loadDeviceId(uid: string, { preferences, randomBytes }: ImPorts): Promise<string> {
  let installationId = await preferences.get('im_phone');
  if (!installationId) {
    installationId = randomUuid(randomBytes);
    await preferences.set('im_phone', installationId);
  }
  const hash = sha256(utf8ToBytes(`${installationId} ${uid}`));
  return `${randomUuid((length) => hash.slice(0, length))}F`;
}
