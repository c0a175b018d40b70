import { randomBytes } from 'node:crypto';
import type { Store } from './store';

/** A random secret of this installation, generated on first use. */
export function secretOf(store: Store, name: string): Buffer {
  const keys = store.collection<{ secret: string }>('keys');
  const { secret } = keys.get(name) ?? keys.put(name, { secret: randomBytes(32).toString('base64') });
  return Buffer.from(secret, 'base64');
}
