import type { ImPorts } from '../ports';
import { randomUuid } from '../randomUuid';

/** By which the server knows this phone, for each account another. */
export async function loadDeviceId(uid: string, ports: ImPorts): Promise<string> {
  const key = `${uid}_device_id`;
  let id = await ports.preferences.get(key);
  if (!id) {
    id = randomUuid(ports.randomBytes);
    await ports.preferences.set(key, id);
  }
  return `${id}F`;
}
