import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { ImPorts } from '../ports';
import { randomUuid } from '../randomUuid';

/**
 * By which the server knows this phone, for each account another and always the same: a logout leaves the phone's own
 * number, which tells of nobody.
 */
export async function loadDeviceId(uid: string, { preferences, randomBytes }: ImPorts): Promise<string> {
  let phone = await preferences.get('im_phone');
  if (!phone) {
    phone = randomUuid(randomBytes);
    await preferences.set('im_phone', phone);
  }
  const hash = sha256(utf8ToBytes(`${phone} ${uid}`));
  return `${randomUuid((length) => hash.slice(0, length))}F`;
}
