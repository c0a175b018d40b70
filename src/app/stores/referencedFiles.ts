import { type LocalPath, pathsIn } from '@/device/files';
import type { Services } from '../services';

type Stores = Pick<Services, 'store' | 'cache'> & Partial<Pick<Services, 'im'>>;

/**
 * The files that drafts, unsent messages and whatever else the phone remembers name. After a logout, the store has the
 * unsent messages.
 */
export async function referencedFiles({ store, cache, im }: Stores): Promise<LocalPath[]> {
  const texts = await Promise.all([cache.ownTexts(), im?.unsentTexts()]);
  return pathsIn([store.texts, ...texts].join());
}
